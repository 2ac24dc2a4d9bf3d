import { fieldsOf, isTime, textOf, textsOf } from '~/base/fields';

import { isMood } from '../heart/moods';
import { linesOf, type TalkLine } from '../talk/talk-lines';

/** Of a text that travels between phone and desktop. */
export const mostLetters = 4_000;
const mostLines = 60;

const workStates = ['doing', 'done', 'failed', 'asking'] as const;

/** What travels of a line: what the phone shows, as far as it holds. None for what is no line. */
function relayLine(value: unknown): readonly TalkLine[] {
  const line = fieldsOf(value);
  const { id, role, text, at, status, mood } = line;
  if (typeof id !== 'string' || typeof text !== 'string' || !isTime(at)) return [];
  if (role !== 'user' && role !== 'servant') return [];
  const [error, place] = [textOf(line.error), textOf(line.place)];
  const [recalled, remembered] = [textsOf(line.recalled), textsOf(line.remembered)];
  const work = fieldsOf(line.work);
  const state = workStates.find((known) => known === work.state);
  return [
    {
      id,
      role,
      text: text.slice(0, mostLetters),
      at,
      ...((status === 'done' || status === 'failed') && { status }),
      ...(error !== '' && { error }),
      ...(line.aside === true && { aside: true }),
      ...(line.reach === true && { reach: true }),
      ...(isMood(mood) && { mood }),
      ...(place !== '' && { place }),
      ...(line.via === 'phone' && { via: 'phone' }),
      ...(state && { work: { task: textOf(work.task), state } }),
      ...(recalled.length > 0 && { recalled }),
      ...(remembered.length > 0 && { remembered }),
    },
  ];
}

/** The end of a servant's talk, for the phone. An answer that is still coming stays here. */
export const relayLinesOf = (servantId: string): readonly TalkLine[] =>
  linesOf(servantId)
    .filter(({ status }) => status !== 'running')
    .slice(-mostLines)
    .flatMap(relayLine);

/** The lines that came from the desktop, or null where none came. */
export const readLines = (value: unknown): readonly TalkLine[] | null =>
  Array.isArray(value) ? value.slice(-mostLines).flatMap(relayLine) : null;
