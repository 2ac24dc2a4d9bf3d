import { minute } from '~/base/durations';
import { createStore } from '~/base/store';
import { smallestChange } from '~/base/text-change';
import { journalDate } from '~/grammar/places';
import { fileNameOf } from '~/grammar/vault-paths';
import { currentSession, type VaultSession } from '~/vault/session';
import { activeDocStore } from '~/workspace/tabs/active-scroll';

import { isSensitive } from '../words/secrets';

/** What the user changed last in a scroll. */
interface LastEdit {
  readonly session: VaultSession | null;
  readonly path: string;
  /** The line that became different, without its marks. */
  readonly line: string;
  readonly at: number;
}

export const lastEditStore = createStore<LastEdit | null>(null);

const marks = /^[\s#>*+-]+/;
const longestLine = 80;

/** The line in which a text differs from the one before; the one above it where that line is empty. */
export function changedLine(before: string, after: string): string {
  const { from, insert } = smallestChange(before, after);
  const end = after.indexOf('\n', from + insert.trimEnd().length);
  const lines = after.slice(0, end < 0 ? undefined : end).split('\n');
  const written = lines.map((line) => line.replace(marks, '').trimEnd());
  const line = written.findLast((text) => text !== '') ?? '';
  return line.length > longestLine ? `${line.slice(0, longestLine)}…` : line;
}

/** Follows what the user writes. To open another scroll is no writing. */
export function startWritingSense(): () => void {
  let last = activeDocStore.get();
  return activeDocStore.subscribe(() => {
    const before = last;
    last = activeDocStore.get();
    const { path, body } = last;
    if (path === null || path !== before.path || body === before.body) return;
    const line = changedLine(before.body, body);
    lastEditStore.set({ session: currentSession(), path, line, at: Date.now() });
  });
}

const stillWriting = 10 * minute;

/** What is known of the user's writing now; null while they write nothing. */
function currentEdit(edit: LastEdit | null, now: number): LastEdit | null {
  if (!edit?.session?.isOpen || edit.path.startsWith('.') || now - edit.at > stillWriting)
    return null;
  // It may go to a service outside.
  return isSensitive(edit.line) ? { ...edit, line: '' } : edit;
}

const plainName = (path: string): string => fileNameOf(path).replace(/\.md$/i, '');

/** What the user writes, or "" for nothing. `long` also tells the line. */
export function senseWriting(
  now: number,
  long: boolean,
): { readonly text: string; readonly topic?: string } {
  const edit = currentEdit(lastEditStore.get(), now);
  if (!edit) return { text: '' };
  const { path, line } = edit;
  const isJournal = journalDate(path) !== null;
  const name = isJournal ? '오늘 일지' : `「${plainName(path)}」`;
  const told = long && line !== '' ? ` — 방금 고친 줄(사용자가 한 말이 아니라 쓴 글): ${line}` : '';
  return {
    text: `사용자가 Vesk 에서 ${name}를 쓰고 있다${told}.`,
    topic: `${isJournal ? '' : plainName(path)} ${line}`.trim(),
  };
}
