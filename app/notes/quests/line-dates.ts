import { datePattern, parseQuestMarks, repeatPattern } from '~/grammar/line-marks';
import { questDueDate, questUntilDate, yearOfPath } from '~/grammar/quest-dates';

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
  year: number | null,
): string | null {
  return editLineIfSame(text, item, (raw) => {
    if (item.repeat === null) return changeLineWords(raw, (words) => putDate(words, change, year));
    return changeLineWords(raw, (words) => putRepeatTime(words, timeText(change)));
  });
}

function putDate(words: string, change: DateChange, year: number | null): string {
  const mark = dateMark(change, year);
  return datePattern.test(words) ? words.replace(datePattern, mark) : `${words.trimEnd()} ${mark}`;
}

function dateMark(change: DateChange, year: number | null): string {
  const { date, until } = change;
  // An end without a year means the year of its beginning.
  const endYear = date.startsWith(`${year}-`) ? year : null;
  const range = until !== null && until !== date ? `~${shortDay(until, endYear)}` : '';
  return `%${shortDay(date, year)}${range}${timeText(change)}`;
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

/** The days that a line's words mean in a scroll. */
function daysIn(path: string, words: string, now: Date): string {
  const marks = parseQuestMarks(words);
  return `${questDueDate(marks, path, now)}~${questUntilDate(marks, path, now)}`;
}

/** The year that the change can leave out in the scroll; null when its line would mean other days then. */
export function yearToLeaveOut(change: DateChange, path: string, now: Date): number | null {
  const year = yearOfPath(path, now);
  const [short, full] = [year, null].map((left) => daysIn(path, dateMark(change, left), now));
  return short === full ? year : null;
}

/** Writes the year into a line's date where the scroll that it moves to would read another day. */
export function keepYear(raw: string, from: string, to: string): string {
  const now = new Date();
  const words = lineWords(raw);
  const [before, after] = [from, to].map((path) => daysIn(path, words, now));
  const isPlainText = words === raw;
  if (isPlainText || before === undefined || before === after) return raw;
  const year = before.slice(0, 4);
  return changeLineWords(raw, () =>
    words.replace(datePattern, (mark) => mark.replace(/^%(?=\d\d?-)/, `%${year}-`)),
  );
}
