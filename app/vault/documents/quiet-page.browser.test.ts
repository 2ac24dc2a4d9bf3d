import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { makeMemoryVault, type MemoryVault } from '../back-ends/test-memory-vault';
import { beginSession, endSession } from '../session';
import { editDoc, openDoc, saveState, startDocuments } from './documents';

let vault: MemoryVault;
let stop: () => void;

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  stop = startDocuments();
  vault = makeMemoryVault({ key: 'quiet page', files: { 'a.md': '하나', 'b.md': '옆\r\n' } });
  beginSession(vault);
  await Promise.all([openDoc('a.md'), openDoc('b.md')]);
});
afterEach(() => {
  stop();
  endSession();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

test('a page that is hidden saves at once, each time, and only what was typed', async () => {
  const write = vi.spyOn(vault, 'write');
  for (const text of ['하나 둘', '하나 둘 셋']) {
    editDoc('a.md', text);
    vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
    document.dispatchEvent(new Event('visibilitychange'));
    // Frames pass, but no time: the pause after typing never ends.
    while (vault.text('a.md') !== text) await new Promise(requestAnimationFrame);
    vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('visible');
    document.dispatchEvent(new Event('visibilitychange'));
  }
  expect(write.mock.calls.map(([path]) => path)).toEqual(['a.md', 'a.md']);
});

test('a letter that is typed and deleted leaves nothing to be saved, each time', async () => {
  for (let time = 1; time <= 2; time++) {
    editDoc('a.md', '하나ㄷ');
    expect(saveState.get().pending).toBe(1);
    editDoc('a.md', '하나');
    vi.advanceTimersByTime(1_000);
    await expect.poll(() => saveState.get().pending).toBe(0);
  }
  expect([vault.text('a.md'), vault.text('b.md')]).toEqual(['하나', '옆\r\n']);
});
