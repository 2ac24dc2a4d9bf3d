import { fieldsOf, numberOr, textOf, textsOf } from '~/base/fields';
import { vaultJsonStore } from '~/vault/files/json-file';

import { addRecord, cleanField, cleanText, newestRecords } from './saved-records';

/** What a servant does alone, as the user reads it. */
export const musingActLabels = {
  read: '일지 읽기',
  news: '바깥 소식',
  browse: '웹 구경',
  answer: '답 찾기',
  poem: '시 쓰기',
  aphorism: '잠언 쓰기',
  revise: '다듬기',
  jot: '끄적이기',
} as const;

export type MusingAct = keyof typeof musingActLabels;

/** The acts of which a servant speaks afterwards. */
export const spokenMusingActs: ReadonlySet<MusingAct> = new Set([
  ...(['read', 'browse', 'answer', 'poem', 'aphorism', 'revise'] as const),
]);

const isAct = (value: unknown): value is MusingAct =>
  typeof value === 'string' && Object.hasOwn(musingActLabels, value);

/** What came of one thing that a servant did alone. */
interface SavedEntry {
  readonly servant: string;
  readonly at: number;
  readonly act: MusingAct;
  /** The wish from which it came; "" for news. */
  readonly want: string;
  readonly title: string;
  readonly text: string;
  /** The scroll that it is about. */
  readonly path?: string;
  /** The page that was read. */
  readonly url?: string;
  /** What was searched for; of a revision, what was changed; of news, where they stood. */
  readonly query?: string;
  /** How far the journal was read, in its text without front matter. */
  readonly upto?: number;
  /** What the servant would like to tell the user about it. */
  readonly share?: string;
}

/** A search that a servant made by itself. */
interface SavedSearch {
  readonly servant: string;
  /** The servant's name at that time. */
  readonly name: string;
  readonly at: number;
  readonly query: string;
  readonly steps: readonly string[];
  /** The last page. */
  readonly url?: string;
  readonly title?: string;
  /** The entry that came of it, or why none did. */
  readonly entry?: string;
  readonly why?: string;
}

export type NotebookEntry = SavedEntry & { readonly id: string };
export type SearchLog = SavedSearch & { readonly id: string };

interface Notebook {
  readonly version: 1;
  readonly entries: Readonly<Record<string, SavedEntry>>;
  readonly searches: Readonly<Record<string, SavedSearch>>;
}

const mostEntries = 40;
const mostSearches = 60;

const address = (value: unknown): string | undefined =>
  /^https?:\/\//.test(textOf(value)) ? textOf(value) : undefined;

function readEntry(saved: unknown): SavedEntry | null {
  const { servant, at, act, want, title, text, path, url, query, upto, share } = fieldsOf(saved);
  const isWhole = typeof servant === 'string' && typeof at === 'number' && isAct(act);
  if (!isWhole || textOf(text).trim() === '') return null;
  const read = numberOr(upto, 0);
  return {
    servant,
    at,
    act,
    want: textOf(want),
    title: textOf(title),
    text: textOf(text),
    path: textOf(path) || undefined,
    url: address(url),
    query: cleanField(query, 120),
    upto: read > 0 ? read : undefined,
    share: textOf(share) || undefined,
  };
}

function readSearch(saved: unknown): SavedSearch | null {
  const { servant, name, at, query, steps, url, title, entry, why } = fieldsOf(saved);
  const words = cleanText(query, 120);
  if (typeof servant !== 'string' || typeof at !== 'number' || words === '') return null;
  return {
    servant,
    name: cleanText(name, 40),
    at,
    query: words,
    steps: textsOf(steps)
      .slice(0, 12)
      .map((step) => cleanText(step, 200)),
    url: address(url),
    title: cleanField(title, 120),
    entry: textOf(entry) || undefined,
    why: cleanField(why, 160),
  };
}

const readAll = <Saved>(
  saved: unknown,
  read: (value: unknown) => Saved | null,
): Readonly<Record<string, Saved>> =>
  Object.fromEntries(
    Object.entries(fieldsOf(saved)).flatMap(([id, value]) => {
      const record = read(value);
      return record ? [[id, record]] : [];
    }),
  );

export function normalizeNotebook(saved: unknown): Notebook {
  const { entries, searches } = fieldsOf(saved);
  return {
    version: 1,
    entries: readAll(entries, readEntry),
    searches: readAll(searches, readSearch),
  };
}

/** What the servants did alone, and what they searched for, in the vault. */
export const notebookFile = vaultJsonStore(
  '.vesk/data/servant-notebook.json',
  normalizeNotebook,
  normalizeNotebook(null),
);

/** The file with one more entry; the servant's oldest makes room for it. */
export const addNotebookEntry = (file: Notebook, { id, ...entry }: NotebookEntry): Notebook => ({
  ...file,
  entries: addRecord(
    file.entries,
    id,
    entry,
    mostEntries,
    ({ servant }) => servant === entry.servant,
  ),
});

export const addSearchLog = (file: Notebook, { id, ...log }: SearchLog): Notebook => ({
  ...file,
  searches: addRecord(
    file.searches,
    id,
    log,
    mostSearches,
    ({ servant }) => servant === log.servant,
  ),
});

/** A servant's entries, newest first. */
export const notebookEntries = (file: Notebook, servantId: string): readonly NotebookEntry[] =>
  newestRecords(file.entries, ({ servant }) => servant === servantId);

/** The searches of a servant, or of all, newest first. */
export const searchLogs = (file: Notebook, servantId?: string): readonly SearchLog[] =>
  newestRecords(file.searches, ({ servant }) => servantId === undefined || servant === servantId);
