import { twoDigits, weekdayLetters } from './days';
import type { DateParts } from './line-marks';
import type { ScheduleLine } from './quest-lines';

const journalName = /(?:^|\/)(\d{4})-\d{2}-\d{2}(?: [^/]*)?\.md$/;

/** The year that a date without one means in the scroll: a journal's own, else the current one. */
export function yearOfPath(path: string, now: Date): number {
  const year = journalName.exec(path)?.[1];
  return year === undefined ? now.getFullYear() : Number(year);
}

/** The day of a line's date mark as "YYYY-MM-DD". */
export function questDueDate(
  { due }: Pick<ScheduleLine, 'due'>,
  path: string,
  now: Date,
): string | null {
  return due && dayKey(due, due.y ?? yearOfPath(path, now));
}

/** The last day of a line's date range as "YYYY-MM-DD". */
export function questUntilDate(
  item: Pick<ScheduleLine, 'due' | 'until'>,
  path: string,
  now: Date,
): string | null {
  const { due, until } = item;
  const start = questDueDate(item, path, now);
  if (!due || !until || start === null) return null;
  if (until.y !== null) return dayKey(until, until.y);
  const year = due.y ?? yearOfPath(path, now);
  const end = dayKey(until, year);
  // "%12-30~1-2" ends after the turn of the year.
  return end < start ? dayKey(until, year + 1) : end;
}

function dayKey({ m, d }: DateParts, year: number): string {
  return `${String(year).padStart(4, '0')}-${twoDigits(m)}-${twoDigits(d)}`;
}

/** Whether a repeating line falls on the date. */
export function repeatsOn(
  { repeat, due }: Pick<ScheduleLine, 'repeat' | 'due'>,
  date: Date,
): boolean {
  if (repeat === null) return false;
  const weekday = date.getDay();
  switch (repeat.slice(0, 2)) {
    case '매일':
      return true;
    case '평일':
      return weekday >= 1 && weekday <= 5;
    case '주말':
      return weekday === 0 || weekday === 6;
    case '매주': {
      const letters = repeat.slice(2).trim();
      return letters === '' || letters.includes(weekdayLetters[weekday] ?? '');
    }
    case '매월':
      return date.getDate() === Number(/\d+/.exec(repeat)?.[0] ?? 1);
    case '매년':
      return due !== null && date.getMonth() + 1 === due.m && date.getDate() === due.d;
    default:
      return false;
  }
}
