// Times are milliseconds since 1970, days and months those of the reader's own time zone.

export const monthNames = [
  'January',
  'February',
  'March',
  'April',
  'May',
  'June',
  'July',
  'August',
  'September',
  'October',
  'November',
  'December',
];
export const weekdayNames = [
  'Sunday',
  'Monday',
  'Tuesday',
  'Wednesday',
  'Thursday',
  'Friday',
  'Saturday',
];

export const dayLength = 86_400_000;

/** Months count from 0. What is out of range rolls over: the 30th of February is a day in March. */
export function localTime(
  year: number,
  month: number,
  day = 1,
  ...clock: readonly number[]
): number {
  const [hours = 0, minutes = 0, seconds = 0, milliseconds = 0] = clock;
  const date = new Date(2000, 0, 1);
  // The constructor takes years below 100 for those of the last century.
  date.setFullYear(year, month, day);
  return date.setHours(hours, minutes, seconds, milliseconds);
}

export const startOfDay = (time: number): number => new Date(time).setHours(0, 0, 0, 0);

/** Keeps the hour, even when one of the days is shorter. */
export function addDays(time: number, count: number): number {
  const date = new Date(time);
  return date.setDate(date.getDate() + count);
}

/** The last day of a month that is too short takes the place of those that it lacks. */
export function addMonths(time: number, count: number): number {
  const date = new Date(time);
  const day = date.getDate();
  date.setDate(1);
  date.setMonth(date.getMonth() + count);
  const last = new Date(date);
  last.setMonth(last.getMonth() + 1, 0);
  return date.setDate(Math.min(day, last.getDate()));
}

/** Numbers the days of the calendar. */
function dayNumber(date: Date): number {
  const elsewhere = new Date(0);
  // In UTC all days are equally long.
  return elsewhere.setUTCFullYear(date.getFullYear(), date.getMonth(), date.getDate()) / dayLength;
}

/** Counts from 1. */
export const dayOfYear = (date: Date): number =>
  dayNumber(date) - dayNumber(new Date(localTime(date.getFullYear(), 0))) + 1;

/** The week after ISO 8601: from Monday on, and of the year in which its Thursday lies. */
export function isoWeek(date: Date): { readonly year: number; readonly week: number } {
  const thursday = new Date(addDays(date.getTime(), 4 - (date.getDay() || 7)));
  return { year: thursday.getFullYear(), week: Math.ceil(dayOfYear(thursday) / 7) };
}
