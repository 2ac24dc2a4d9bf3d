import { day, hour, minute } from '~/base/durations';
import { dayName, twoDigits, weekdayLetters } from '~/grammar/days';

const weekdayOf = (date: Date) => `${weekdayLetters[date.getDay()]}요일`;

/** Such as "화요일 9시 05분". */
export const weekdayClock = (date: Date): string =>
  `${weekdayOf(date)} ${date.getHours()}시 ${twoDigits(date.getMinutes())}분`;

const partOfDay = (hours: number): string => {
  if (hours < 5) return '새벽';
  if (hours < 12) return '오전';
  return hours < 18 ? '오후' : '밤';
};

/** Such as "12월 16일 수요일 오전 9시 5분". */
export function longClock(date: Date): string {
  const hours = date.getHours();
  const clock = `${partOfDay(hours)} ${hours % 12 || 12}시 ${date.getMinutes()}분`;
  return `${dayName(date)} ${weekdayOf(date)} ${clock}`;
}

const seasons = ['겨울', '봄', '여름', '가을'] as const;

/** Such as "12월 겨울". */
export function seasonLabel(date: Date): string {
  const month = date.getMonth() + 1;
  return `${month}월 ${seasons[Math.floor((month % 12) / 3)]}`;
}

/** A span as it is told: in hours from two hours on. */
export const minutesText = (minutes: number): string =>
  minutes >= 120 ? `${Math.round(minutes / 60)}시간` : `${Math.max(1, minutes)}분`;

const fewDays: Readonly<Partial<Record<number, string>>> = { 2: '이틀', 3: '사흘' };

/** How long two didn't talk, `time` in ms, such as "5시간" or "이틀". */
export function absenceText(time: number): string {
  if (time < hour) return `${Math.max(1, Math.round(time / minute))}분`;
  if (time < 36 * hour) return `${Math.round(time / hour)}시간`;
  const days = Math.round(time / day);
  return fewDays[days] ?? `${days}일`;
}
