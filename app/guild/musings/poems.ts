import { hour } from '~/base/durations';
import { fieldsOf, numberOr, textOf, textsOf } from '~/base/fields';
import { vaultJsonStore } from '~/vault/files/json-file';

import { addRecord, cleanField, cleanText, newestRecords } from './saved-records';

export type PoemKind = 'poem' | 'aphorism';

interface SavedPoem {
  readonly servant: string;
  /** The servant's name at that time. */
  readonly name: string;
  readonly at: number;
  readonly title: string;
  readonly text: string;
  /** What it set out from. */
  readonly seed?: string;
  /** The form in which it was written. */
  readonly lens?: string;
  /** The scroll in which it lies. */
  readonly kept?: string;
  /** Absent for poems. */
  readonly kind?: 'aphorism';
  /** How many times it was revised, and when that was last tried. */
  readonly revised?: number;
  readonly touched?: number;
  /** Its last three earlier texts, newest first. */
  readonly before?: readonly string[];
}

export type Poem = SavedPoem & { readonly id: string };

interface PoemsFile {
  readonly version: 1;
  readonly poems: Readonly<Record<string, SavedPoem>>;
}

/** The most of one servant and kind. */
const mostPoems = 200;
export const longestPoem = 900;

const intervals: Readonly<Record<PoemKind, number>> = { poem: 8 * hour, aphorism: 4 * hour };

export const poemKind = ({ kind }: Pick<Poem, 'kind'>): PoemKind => kind ?? 'poem';

function readPoem(saved: unknown): SavedPoem | null {
  const { servant, name, at, title, text, ...more } = fieldsOf(saved);
  const isWhole = typeof servant === 'string' && typeof at === 'number';
  if (!isWhole || textOf(text).trim() === '') return null;
  const revised = Math.floor(numberOr(more.revised, 0));
  return {
    servant,
    name: cleanText(name, 40),
    at,
    title: cleanText(title, 40),
    text: textOf(text).slice(0, longestPoem),
    seed: cleanField(more.seed, 120),
    lens: cleanField(more.lens, 20),
    kept: textOf(more.kept) || undefined,
    kind: more.kind === 'aphorism' ? 'aphorism' : undefined,
    revised: revised > 0 ? revised : undefined,
    touched: numberOr(more.touched, undefined),
    before: Array.isArray(more.before)
      ? textsOf(more.before)
          .slice(0, 3)
          .map((earlier) => earlier.slice(0, longestPoem))
      : undefined,
  };
}

export function normalizePoems(saved: unknown): PoemsFile {
  const poems = Object.entries(fieldsOf(fieldsOf(saved).poems)).flatMap(([id, value]) => {
    const poem = readPoem(value);
    return poem ? [[id, poem] as const] : [];
  });
  return { version: 1, poems: Object.fromEntries(poems) };
}

/** The servants' poems and aphorisms, in the vault. */
export const poemsFile = vaultJsonStore(
  '.vesk/data/servant-poems.json',
  normalizePoems,
  normalizePoems(null),
);

/** The file with one more poem; the servant's oldest of its kind makes room for it. */
export const addPoem = ({ poems }: PoemsFile, { id, ...poem }: Poem): PoemsFile => ({
  version: 1,
  poems: addRecord(
    poems,
    id,
    poem,
    mostPoems,
    (other) => other.servant === poem.servant && poemKind(other) === poemKind(poem),
  ),
});

/** The file with fields laid over those of a poem, if it is still there. */
export function patchPoem(file: PoemsFile, id: string, patch: Partial<SavedPoem>): PoemsFile {
  const poem = Object.hasOwn(file.poems, id) ? file.poems[id] : undefined;
  return poem ? { ...file, poems: { ...file.poems, [id]: { ...poem, ...patch } } } : file;
}

/** The poems of a servant and of a kind, or of all, newest first. */
export const listPoems = (file: PoemsFile, servantId?: string, kind?: PoemKind): readonly Poem[] =>
  newestRecords(
    file.poems,
    (poem) =>
      (servantId === undefined || poem.servant === servantId) &&
      (kind === undefined || poemKind(poem) === kind),
  );

/** Whether the servant has rested long enough since its last one. */
export function isPoemDue(servantId: string, kind: PoemKind, now: number): boolean {
  const [last] = listPoems(poemsFile.store.get(), servantId, kind);
  return !last || now - last.at >= intervals[kind];
}
