import { afterEach, expect, test } from 'vitest';

import { makeMemoryVault, type MemoryVault } from '../back-ends/memory-vault';
import { beginSession, endSession } from '../session';
import { editDoc, openDoc, startDocuments, unsavedDocs } from './documents';

let stopListening = () => {};

function beginPage(vault: MemoryVault): void {
  stopListening = startDocuments();
  beginSession(vault);
}

function endPage(): void {
  stopListening();
  endSession();
}

afterEach(endPage);

/** Types into a vault whose disk answers no more, and hides the page. */
async function typeLast(): Promise<{ readonly vault: MemoryVault; readonly mend: () => void }> {
  let answers = false;
  const vault = makeMemoryVault({
    files: { 'a.md': '하나\n둘\n셋\n' },
    before: async (operation) => {
      if (operation === 'write' && !answers) await new Promise(() => {});
    },
  });
  beginPage(vault);
  await openDoc('a.md');
  editDoc('a.md', '하나와 더\n둘\n셋\n');
  window.dispatchEvent(new Event('pagehide'));
  return { vault, mend: () => (answers = true) };
}

test('what a page could not save any more is saved by the next one', async () => {
  const { vault, mend } = await typeLast();
  endPage();
  vault.outside('a.md', '하나\n둘\n셋과 더\n');
  mend();
  beginPage(vault);
  expect((await openDoc('a.md')).body).toBe('하나와 더\n둘\n셋\n');
  await expect.poll(() => vault.text('a.md')).toBe('하나와 더\n둘\n셋과 더\n');
  endPage();
  beginPage(vault);
  expect(unsavedDocs()).toEqual([]);
});

test('what the page wrote after all is not joined with itself', async () => {
  const { vault, mend } = await typeLast();
  endPage();
  vault.outside('a.md', '하나와 더\n둘\n셋\n');
  mend();
  beginPage(vault);
  await openDoc('a.md');
  editDoc('a.md', '하나와 더 많이\n둘\n셋\n');
  await expect.poll(() => vault.text('a.md')).toContain('많이');
  expect(vault.text('a.md')).toBe('하나와 더 많이\n둘\n셋\n');
});

test('what was given up when the vault was left does not come back', async () => {
  const { vault } = await typeLast();
  endSession();
  beginSession(vault);
  expect(unsavedDocs()).toEqual([]);
});
