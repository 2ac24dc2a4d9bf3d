import { day } from '~/base/durations';

/** The weekdays' letters as `Date.getDay` counts them, Sunday first. */
export const weekdayLetters = ['일', '월', '화', '수', '목', '금', '토'] as const;

/** A number with at least two digits, as dates and clock times are written. */
export function twoDigits(value: number): string {
  return String(value).padStart(2, '0');
}

/** A day as it is named in texts, such as "11월 4일". */
export const dayName = (date: Date): string => `${date.getMonth() + 1}월 ${date.getDate()}일`;

/** A "YYYY-MM-DD" day as "10-28", with its year where that isn't today's. */
export const dayInFigures = (day: string, today: string): string =>
  day.slice(0, 4) === today.slice(0, 4) ? day.slice(5) : day;

/** The local day of a date, or of a time in milliseconds, as "YYYY-MM-DD". */
export function toDayKey(time: Date | number): string {
  const date = new Date(time);
  const year = String(date.getFullYear()).padStart(4, '0');
  return `${year}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;
}

/** Local midnight of a "YYYY-MM-DD" day; days past the end of a month roll over. */
export function parseDayKey(day: string): Date {
  return new Date(Number(day.slice(0, 4)), Number(day.slice(5, 7)) - 1, Number(day.slice(8, 10)));
}

/** Local midnight `count` calendar days after the date's day; negative counts go back. */
export function addDays(date: Date, count: number): Date {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() + count);
}

/** Whole days from one "YYYY-MM-DD" day to another, negative when the second is earlier. */
export function daysBetween(from: string, to: string): number {
  return Math.round((parseDayKey(to).getTime() - parseDayKey(from).getTime()) / day);
}

/** Midnight of the Sunday on or before the date. */
export function weekStartOf(date: Date): Date {
  return addDays(date, -date.getDay());
}

/** The local clock time of a date as "HH:MM". */
export const clockOf = (date: Date): string =>
  [date.getHours(), date.getMinutes()].map(twoDigits).join(':');

/** The same with its seconds. */
export const exactClockOf = (date: Date): string =>
  `${clockOf(date)}:${twoDigits(date.getSeconds())}`;

/** Minutes since midnight of an "HH:MM" clock time, null for none. */
export function clockToMinutes(clock: string): number;
export function clockToMinutes(clock: string | null): number | null;
export function clockToMinutes(clock: string | null): number | null {
  if (clock === null) return null;
  return Number(clock.slice(0, 2)) * 60 + Number(clock.slice(3, 5));
}

/** The "HH:MM" clock time of minutes since midnight. */
export function minutesToClock(minutes: number): string {
  return `${twoDigits(Math.floor(minutes / 60))}:${twoDigits(minutes % 60)}`;
}

/** Like `minutesToClock`, for the end of something: a day ends at "23:59". */
export function minutesToEndClock(minutes: number): string {
  return minutes >= 1_440 ? '23:59' : minutesToClock(minutes);
}
