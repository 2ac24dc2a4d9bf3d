import { expect, test } from 'vitest';

import { parseModeManifest } from './manifest';

const bare = {
  id: 'clock',
  name: 'clock',
  version: '0.0.0',
  author: '',
  description: '',
  isDesktopOnly: false,
};

test.each([
  ['{}', bare],
  ['{"name": "  시계 ", "id": 7, "isDesktopOnly": "true"}', { ...bare, name: '시계' }],
  [
    JSON.stringify({ id: ' ', description: '가'.repeat(500), isDesktopOnly: true }),
    { ...bare, description: '가'.repeat(400), isDesktopOnly: true },
  ],
])('%.40s', (text, manifest) => {
  expect(parseModeManifest('clock', text)).toEqual({ manifest, legacy: false, error: null });
});

test.each([
  ['7', false, /^manifest\.json 을 읽지 못했어요 — /],
  ['{"name": ', false, /^manifest\.json 을 읽지 못했어요 — /],
  ['{"name": "시계", "apiVersion": null}', true, /^옛 격리 모드\(apiVersion\)/],
])('%s never runs', (text, legacy, error) => {
  const read = parseModeManifest('clock', text);
  expect(read).toMatchObject({ manifest: null, legacy });
  expect(read.error).toMatch(error);
});
