import { minute } from '~/base/durations';
import { engineHost } from '~/base/servant-door';

import { keepNewest, newLineId, type TalkLine } from '../talk/talk-lines';
import { mostLetters } from './relay-lines';

const mark = 'phone:';

/** For a line that only this device has: the desktop gives its own ids to what it hears. */
export const newPhoneId = (): string => mark + newLineId();

export const isUnheard = ({ id }: TalkLine): boolean => id.startsWith(mark);

/** Whether a talk can be cleared in this window: what the desktop keeps would come back from there. */
export const isClearable = (lines: readonly TalkLine[]): boolean =>
  engineHost() !== undefined || lines.every(isUnheard);

/** How far the clocks of phone and desktop may differ, in ms. */
const clockSlack = 5 * minute;

/** The desktop's talk, and in it what was said `here` and never reached it, with its error. */
export function withUnheard(
  desktop: readonly TalkLine[],
  here: readonly TalkLine[],
): readonly TalkLine[] {
  const known = new Set(here.map(({ id }) => id));
  const news = desktop.filter(
    ({ id, role, via }) => role === 'user' && via === 'phone' && !known.has(id),
  );
  let isKept = true;
  const unheard = here.filter(isUnheard).filter(({ role, text, at }) => {
    // What the servant says here belongs to the words before it.
    if (role === 'servant') return isKept;
    const said = text.slice(0, mostLetters).trim();
    const heard = news.findIndex((line) => line.text === said && line.at > at - clockSlack);
    isKept = heard === -1;
    if (!isKept) news.splice(heard, 1);
    return isKept;
  });
  if (unheard.length === 0) return desktop;
  return keepNewest([...desktop, ...unheard].toSorted((a, b) => a.at - b.at));
}
