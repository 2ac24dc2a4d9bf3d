import { fieldsOf } from '~/base/fields';
import { withLineFeeds } from '~/base/line-ends';
import { changedText, textChanges, type TextChange } from '~/base/text-change';

import type { SentText } from './common-text';
import type { FileContent } from './doc-buffer';

/** All that has to be known of a scroll to go on with it. */
export interface UnsavedRecord {
  readonly number: number;
  readonly window: string;
  readonly path: string;
  readonly file: FileContent;
  /** What the user saw and wrote, front matter included. */
  readonly text: string;
  readonly unanswered: readonly SentText[];
}

/** The text of a long file that is stored already. */
export interface LongFile {
  readonly number: number;
  readonly raw: string;
}

/** The record as the database gets it. */
export const storedForm = ({ file: { hash, raw, bom }, ...record }: UnsavedRecord) => ({
  ...record,
  file: { hash, raw, bom },
});

/** The record for a storage that takes little: of most texts, only what differs from the file's. */
export function packRecord(record: UnsavedRecord, longFile: LongFile | null): string {
  const { file, text, unanswered } = record;
  const differing = (other: string) => textChanges(file.text, other);
  return JSON.stringify({
    ...storedForm(record),
    ...(longFile && {
      longFile: longFile.number,
      file: { hash: file.hash, bom: file.bom, raw: textChanges(longFile.raw, file.raw) },
    }),
    text: differing(text),
    unanswered: unanswered.map((save) => ({ ...save, text: differing(save.text) })),
  });
}

/** `readLongFile` gets what is stored under the record's name. Null for what can't be read. */
export async function unpackRecord(
  packed: string,
  readLongFile: () => Promise<unknown>,
): Promise<UnsavedRecord | null> {
  try {
    const record = fieldsOf(JSON.parse(packed));
    const file = fieldsOf(record.file);
    let { raw } = file;
    if (record.longFile !== undefined) {
      const longFile = fieldsOf(await readLongFile());
      if (longFile.number !== record.longFile) return null;
      raw = withChanges(String(longFile.raw), raw);
    }
    const text = withLineFeeds(String(raw));
    return readRecord({
      ...record,
      file: { ...file, raw },
      text: withChanges(text, record.text),
      unanswered: savesOf(record.unanswered).map((save) => ({
        ...save,
        text: withChanges(text, save.text),
      })),
    });
  } catch {
    return null;
  }
}

const savesOf = (list: unknown) => (Array.isArray(list) ? list : []).map(fieldsOf);

/** From the last to the first, so that none moves the others. */
const withChanges = (text: string, changes: unknown): string =>
  (Array.isArray(changes) ? changes : []).map(readChange).reduceRight(changedText, text);

function readChange(change: unknown): TextChange {
  const { from, to, insert } = fieldsOf(change);
  return { from: Number(from), to: Number(to), insert: String(insert) };
}

/** What was stored as a record; null for anything else. */
export function readRecord(value: unknown): UnsavedRecord | null {
  const { number, window, path, file, text, unanswered } = fieldsOf(value);
  const { hash, raw, bom } = fieldsOf(file);
  if (typeof number !== 'number' || typeof raw !== 'string') return null;
  if (typeof window !== 'string' || typeof path !== 'string' || typeof text !== 'string') {
    return null;
  }
  return {
    number,
    window,
    path,
    file: {
      hash: typeof hash === 'string' ? hash : null,
      text: withLineFeeds(raw),
      raw,
      bom: bom === true,
    },
    text,
    unanswered: savesOf(unanswered).map((save) => ({
      number: Number(save.number),
      run: typeof save.run === 'string' ? save.run : null,
      text: String(save.text),
    })),
  };
}
