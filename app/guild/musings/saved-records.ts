import { textOf } from '~/base/fields';

/** A text on as many lines as it has, without needless spaces and cut to a length; "" for anything else. */
export const cleanText = (value: unknown, length: number): string =>
  textOf(value)
    .replace(/[ \t]+/g, ' ')
    .trim()
    .slice(0, length);

/** The same for a field that may be missing. */
export const cleanField = (value: unknown, length: number): string | undefined =>
  cleanText(value, length) || undefined;

interface SavedRecord {
  readonly servant: string;
  readonly at: number;
}

type ById<Saved> = Readonly<Record<string, Saved>>;

/** The records that `isWanted` takes, newest first, each with its id. */
export const newestRecords = <Saved extends SavedRecord>(
  records: ById<Saved>,
  isWanted: (record: Saved) => boolean,
): readonly (Saved & { readonly id: string })[] =>
  Object.entries(records)
    .flatMap(([id, record]) => (isWanted(record) ? [{ ...record, id }] : []))
    .toSorted((a, b) => b.at - a.at);

/** Adds a record, and drops the oldest of those like it that are too many. */
export function addRecord<Saved extends SavedRecord>(
  records: ById<Saved>,
  id: string,
  added: Saved,
  most: number,
  isAlike: (record: Saved) => boolean,
): ById<Saved> {
  const all = { ...records, [id]: added };
  const dropped = new Set(
    newestRecords(all, isAlike)
      .slice(most)
      .map((record) => record.id),
  );
  return Object.fromEntries(Object.entries(all).filter(([key]) => !dropped.has(key)));
}
