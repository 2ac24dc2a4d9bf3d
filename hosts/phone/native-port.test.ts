import { randomBytes } from 'node:crypto';
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { encodeUtf8 } from '~/base/bytes';
import type { VaultNotice } from '~/base/desktop-door';
import { connectPhone, makePhoneVault } from '~/base/phone-bridge';
import type { NativePort } from '~/base/phone-door';

import { makePhoneShell, type PhoneShell } from './native-port';

let home: string;
let choice: string | null;
let shell: PhoneShell | undefined;

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), 'vesk-phone-'));
  choice = join(home, '글');
  await mkdir(choice);
});

afterEach(async () => {
  vi.useRealTimers();
  shell?.close();
  await rm(home, { recursive: true });
});

interface Sent {
  readonly action: string;
  readonly input: Readonly<Record<string, unknown>>;
}

/** The page's side of the port, joined with the phone's. */
async function openPhone(unknown: readonly string[] = []) {
  const sent: Sent[] = [];
  const port: NativePort = {
    onmessage: null,
    postMessage(text) {
      sent.push(JSON.parse(text));
      void shell?.answer(text).then((data) => port.onmessage?.({ data }));
    },
  };
  const mobile = connectPhone(port);
  const { vault, tellChange } = makePhoneVault(mobile.request);
  shell = makePhoneShell({
    home,
    unknown,
    mayUseAllFiles: true,
    askForFolder: async () => choice,
    fire: (_event, change) => tellChange(change),
  });
  const { key } = Object(await vault.request('pick'));
  const ask = (operation: string, input: Sent['input'] = {}) =>
    vault.request(operation, { key, ...input });
  sent.length = 0;
  return { key, ask, mobile, vault, actions: () => sent.splice(0).map(({ action }) => action) };
}

test.each<[size: number, writing: readonly string[]]>([
  [65_536, ['writeSmall']],
  [65_537, ['writeStart', 'writeChunk', 'writeChunk', 'writeFinish', 'release']],
])('a file of %d bytes goes over the port and back', async (size, writing) => {
  const { ask, actions } = await openPhone();
  const bytes = new Uint8Array(randomBytes(size));
  await ask('write', { path: '그림.png', bytes, expected: null });
  expect(actions()).toEqual(writing);
  expect((await readFile(join(home, '글/그림.png'))).equals(bytes)).toBe(true);
  const read = await ask('read', { path: '그림.png' });
  expect(read instanceof Uint8Array && Buffer.from(read).equals(bytes)).toBe(true);
  await expect(ask('write', { path: '그림.png', bytes, expected: null })).rejects.toThrow(
    'FILE_CHANGED: 그림.png',
  );
});

test('an older shell gets everything in pieces, and is asked for more only once', async () => {
  const { ask, actions } = await openPhone(['readSmall', 'writeSmall']);
  const bytes = encodeUtf8('하나');
  await ask('write', { path: '글.md', bytes, expected: null });
  expect(actions()[0]).toBe('writeSmall');
  expect(await ask('read', { path: '글.md' })).toEqual(bytes);
  expect(await ask('read', { path: '없는 글.md' })).toBeNull();
  expect(actions()).toEqual(['readStart', 'readChunk', 'release', 'readStart']);
});

test('whoever watches a vault hears what others change in it', async () => {
  const { key, ask, vault, actions } = await openPhone();
  const heard: VaultNotice[] = [];
  vault.onChange?.((notice) => heard.push(notice));
  await ask('watch', { token: 'a' });
  await ask('watch', { token: 'b' });
  await ask('unwatch', { token: 'a' });
  expect(actions()).toEqual([]);
  await writeFile(join(home, '글/a.md'), 'a');
  await vi.waitFor(() => expect(heard).toEqual([{ key, token: 'b', paths: ['a.md'] }]));
});

test('a picker that was closed is no failure, and one that stays open has its time', async () => {
  const { key, mobile } = await openPhone();
  choice = null;
  await expect(mobile.request('relocate', { key })).rejects.toMatchObject({ name: 'AbortError' });

  vi.useFakeTimers();
  const silent = connectPhone({ postMessage: () => undefined, onmessage: null });
  const outcomes: string[] = [];
  for (const action of ['pick', 'list']) {
    silent.request(action).catch(({ message }) => outcomes.push(`${action}: ${message}`));
  }
  const late = '기기 응답을 기다리다 시간이 초과되었습니다. 다시 시도해 주세요.';
  await vi.advanceTimersByTimeAsync(120_000);
  expect(outcomes).toEqual([`list: ${late}`]);
  await vi.advanceTimersByTimeAsync(480_000);
  expect(outcomes).toEqual([`list: ${late}`, `pick: ${late}`]);
});
