import { parseFrontMatter } from '~/grammar/front-matter';
import { journalPath } from '~/grammar/places';
import { readVaultText } from '~/vault/files/files';
import { isListed } from '~/vault/files/file-list';
import type { VaultSession } from '~/vault/session';

import { senseOn } from '../senses/sense-switches';
import { letterCount } from '../words/blanks';

/** The journal of a day; "" while there is none, or servants may not read it. */
export async function readJournal(session: VaultSession, now: number): Promise<string> {
  const path = journalPath(new Date(now));
  if (!senseOn('journal') || !isListed(path)) return '';
  return (await readVaultText(path, session).catch(() => null))?.text ?? '';
}

/** The journal as servants read it. */
const withoutFrontMatter = (text: string): string =>
  parseFrontMatter(text)
    .body.replace(/\n{3,}/g, '\n\n')
    .trim();

/** Headings, tasks, pictures, and lines that are nothing but a link or an address. */
const wordless = /^(?:#|[-*+]\s*\[.\]|(?:[-*+]\s*)?!|\[\[[^\]]*\]\]$|[a-z][a-z\d+.-]*:\/\/\S+$)/i;
const listMark = /^(?:[-*+]\s+|\d+\.\s+|>\s*)/;
const keyAndValue = /^[^:：]{1,20}[:：]\S/;

/** The lines of a journal that tell something. */
export const journalLines = (text: string): readonly string[] =>
  withoutFrontMatter(text)
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line !== '' && !wordless.test(line))
    .map((line) => line.replace(listMark, '').trim())
    .filter((line) => {
      const shown = line.replace(/\s/g, '');
      const letters = shown.match(/\p{L}/gu)?.length ?? 0;
      const isLong = shown.length >= 8 && shown.length <= 120;
      return isLong && letters >= 0.6 * shown.length && !keyAndValue.test(line);
    });

/** A part of the journal that a servant hasn't read yet. */
interface JournalSlice {
  readonly body: string;
  /** Where it ends. */
  readonly upto: number;
  /** Something before it was read earlier. */
  readonly isContinued: boolean;
}

const longestSlice = 1_800;
const leastNew = 30;

/** What comes after `upto`; all of a journal that was cut since. Null when there is next to nothing. */
export function journalSlice(text: string, upto: number): JournalSlice | null {
  const whole = withoutFrontMatter(text);
  const start = upto <= whole.length ? upto : 0;
  const rest = whole.slice(start);
  const body = rest.trim().slice(0, longestSlice);
  if (letterCount(body) < leastNew) return null;
  const skipped = rest.length - rest.trimStart().length;
  return { body, upto: start + skipped + body.length, isContinued: start > 0 };
}
