import { afterEach, expect, it } from 'vitest';

import { makeMemoryVault } from '../back-ends/test-memory-vault';
import { editDoc, openDoc, saveDoc, startDocuments } from '../documents/documents';
import { beginSession, endSession } from '../session';
import { startVersions } from './start-versions';

const stops: (() => void)[] = [];

afterEach(() => {
  for (const stop of stops.splice(0)) stop();
  endSession();
});

it.each([
  ['typing', () => undefined],
  ['a save that waits for the history', () => void saveDoc('a.md')],
])('after %s, a page that closes sends the text without waiting for answers', async (_, begin) => {
  let closing = false;
  const vault = makeMemoryVault({
    files: { 'a.md': '하나' },
    async before(operation) {
      if (closing && operation === 'read') await new Promise(() => {});
    },
  });
  stops.push(startDocuments(), startVersions());
  beginSession(vault);
  await openDoc('a.md');
  closing = true;
  editDoc('a.md', '둘');
  begin();
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(vault.text('a.md')).toBe('하나');
  window.dispatchEvent(new Event('pagehide'));
  await expect.poll(() => vault.text('a.md')).toBe('둘');
});
