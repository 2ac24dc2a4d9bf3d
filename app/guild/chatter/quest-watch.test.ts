import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { indexNote } from '~/grammar/scroll-record';
import { makeMemoryVault } from '~/vault/back-ends/test-memory-vault';
import {
  clearNoteIndex,
  dropIndexEntry,
  noteIndexState,
  setIndexEntry,
} from '~/vault/note-index/note-index';
import { beginSession, endSession } from '~/vault/session';

import { startQuestWatch } from './quest-watch';

const told: string[] = [];
let stop = () => {};

function write(path: string, text: string): void {
  setIndexEntry(path, indexNote(text), text);
  noteIndexState.set(({ version }) => ({ version: version + 1, ready: true }));
}
function open(): void {
  beginSession(makeMemoryVault({ key: crypto.randomUUID() }));
  clearNoteIndex();
  noteIndexState.set({ version: 0, ready: false });
}
function toldSoon(): string {
  vi.advanceTimersByTime(5_000);
  return told.splice(0).join(' ');
}

beforeEach(() => {
  vi.useFakeTimers();
  open();
  stop = startQuestWatch((cues) =>
    told.push(...cues.map(({ kind, detail }) => `${kind}:${detail}`)),
  );
});
afterEach(() => {
  stop();
  vi.useRealTimers();
  clearNoteIndex();
  noteIndexState.set({ version: 0, ready: false });
  endSession();
});

test('servants hear of a quest when it is written and done, not letter by letter', () => {
  write('a.md', '- [ ] 빨래');
  expect(toldSoon()).toBe('');
  write('a.md', '- [ ] 빨래\n- [ ] 장');
  vi.advanceTimersByTime(4_000);
  write('a.md', '- [ ] 빨래\n- [ ] 장보기');
  expect(toldSoon()).toBe('quest-added:장보기');
  write('a.md', '- [x] 빨래\n- [ ] 장보기');
  expect(toldSoon()).toBe('quest-done:빨래');
  write('a.md', '- [x] 빨래\n- [ ] 장보기\n');
  expect(toldSoon()).toBe('');
});

test('what moved, came in bulk or stood in another vault is not new', () => {
  write('a.md', '- [ ] 빨래');
  dropIndexEntry('a.md');
  write('b.md', '- [ ] 빨래');
  expect(toldSoon()).toBe('');
  write('c.md', Array.from({ length: 6 }, (_, at) => `- [ ] 일 ${at}`).join('\n'));
  expect(toldSoon()).toBe('');
  write('b.md', '- [ ] 빨래\n- [ ] 청소');
  open();
  write('d.md', '- [ ] 산책');
  expect(toldSoon()).toBe('');
  write('d.md', '- [ ] 산책\n- [ ] 요리');
  expect(toldSoon()).toBe('quest-added:요리');
});
