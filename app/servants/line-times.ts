import { addDays, toDayKey } from '~/grammar/days';

const clock = { hour: 'numeric', minute: '2-digit' } as const;
const day = { month: 'long', day: 'numeric', weekday: 'short' } as const;
const shortDay = { month: 'numeric', day: 'numeric' } as const;

// Made once: each costs more than hundreds of times that are told with it.
const formatOf = (words: Intl.DateTimeFormatOptions) => new Intl.DateTimeFormat('ko-KR', words);
const formats = {
  clock: formatOf(clock),
  day: formatOf(day),
  dayOfYear: formatOf({ ...day, year: 'numeric' }),
  full: formatOf({ ...day, year: 'numeric', ...clock }),
  shortDay: formatOf(shortDay),
  shortTime: formatOf({ ...shortDay, ...clock }),
};

/** What stands between the lines of two days: "오늘", "어제" or the date. */
export function daySeparatorLabel(time: number, now: number): string {
  const dayKey = toDayKey(time);
  if (dayKey === toDayKey(now)) return '오늘';
  if (dayKey === toDayKey(addDays(new Date(now), -1))) return '어제';
  const isThisYear = new Date(time).getFullYear() === new Date(now).getFullYear();
  return (isThisYear ? formats.day : formats.dayOfYear).format(time);
}

/** Such as "3월 5일 (수)". */
export const longDayLabel = (time: number): string => formats.day.format(time);

/** Such as "오후 2:10". */
export const lineTimeLabel = (time: number): string => formats.clock.format(time);

export const lineFullTime = (time: number): string => formats.full.format(time);

/** Such as "11. 4.", where many stand below each other. */
export const shortDayLabel = (time: number): string => formats.shortDay.format(time);

export const shortTimeLabel = (time: number): string => formats.shortTime.format(time);
