import { datePattern, repeatPattern } from '~/grammar/line-marks';
import { yearOfPath } from '~/grammar/quest-dates';

import { changeLineWords, editLineIfSame, lineWords, type KnownLine } from './line-edits';

/** When a quest or plan is to take place. Days are "YYYY-MM-DD", times "HH:MM". */
export interface DateChange {
  readonly date: string;
  /** The last day of a range. */
  readonly until: string | null;
  readonly time: string | null;
  readonly endTime: string | null;
}

/**
 * Writes other days and times into a line. One that repeats keeps its days and takes only the time.
 * Days of `year` are written without it. Null when the line is another one now.
 */
export function rescheduleQuestLine(
  text: string,
  item: KnownLine & { readonly repeat: string | null },
  change: DateChange,
  year: number,
): string | null {
  return editLineIfSame(text, item, (raw) => {
    if (item.repeat === null) return changeLineWords(raw, (words) => putDate(words, change, year));
    return changeLineWords(raw, (words) => putRepeatTime(words, timeText(change)));
  });
}

function putDate(words: string, change: DateChange, year: number): string {
  const { date, until } = change;
  // An end without a year means the year of its beginning.
  const endYear = date.startsWith(`${year}-`) ? year : null;
  const range = until !== null && until !== date ? `~${shortDay(until, endYear)}` : '';
  const mark = `%${shortDay(date, year)}${range}${timeText(change)}`;
  return datePattern.test(words) ? words.replace(datePattern, mark) : `${words.trimEnd()} ${mark}`;
}

/** The time of a date mark would count before that of the repeat, so it goes. */
function putRepeatTime(words: string, time: string): string {
  return words
    .replace(datePattern, (mark) => mark.replace(/[ \t].*/, ''))
    .replace(repeatPattern, (_mark, repeat: string) => `%${repeat}${time}`);
}

/** The time as it follows a day or repeat in its mark. */
export const timeText = ({ time, endTime }: Pick<DateChange, 'time' | 'endTime'>): string =>
  time === null ? '' : ` ${time}${endTime === null ? '' : `-${endTime}`}`;

/** "10-28" for a day of the given year, else "2026-10-28". */
function shortDay(day: string, year: number | null): string {
  const [y = 0, m = 0, d = 0] = day.split('-').map(Number);
  return y === year ? `${m}-${d}` : `${y}-${m}-${d}`;
}

/** Writes the year into a line's date where the scroll that it moves to would read another one. */
export function keepYear(raw: string, from: string, to: string): string {
  const now = new Date();
  const year = yearOfPath(from, now);
  const isPlainText = lineWords(raw) === raw;
  if (isPlainText || year === yearOfPath(to, now)) return raw;
  return changeLineWords(raw, (words) =>
    words.replace(datePattern, (mark) => mark.replace(/^%(?=\d\d?-)/, `%${year}-`)),
  );
}
