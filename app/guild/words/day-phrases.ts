import { addDays, daysBetween, parseDayKey, toDayKey, weekdayLetters } from '~/grammar/days';

import { foldSpaces } from './memory-stems';

const counts = new Map(
  Object.entries({ 하루: 1, 이틀: 2, 사흘: 3, 나흘: 4, 닷새: 5, 엿새: 6, 이레: 7, 열흘: 10 }),
);
const countWords = new Map([...counts].map(([word, count]) => [count, word]));

/** Days from today, by the word that names them. "내일모레" is the day after tomorrow, so that comes first. */
const namedDays: readonly (readonly [words: RegExp, distance: number])[] = [
  [/그저께|그제/, -2],
  [/어제/, -1],
  [/글피/, 3],
  [/모레/, 2],
  [/내일/, 1],
  [/오늘|지금|방금|아까/, 0],
];

const weekWord = /(지난|저번|이번|다다음|다음)\s*주/;
const weekDistance = new Map(Object.entries({ 지난: -7, 저번: -7, 다음: 7, 다다음: 14 }));

/** Not the beginnings of 뒤풀이, 후배, 전시, 전화 and 전주, which often follow a day. */
const side = '(뒤|후|전)(?![풀배시화주])';
const countedDays = new RegExp(
  `((?<!\\d)\\d{1,5}|${[...counts.keys()].join('|')})\\s*일?\\s*${side}`,
);
const dayNumber = new RegExp(`(?<!\\d)(\\d{1,2})\\s*일(?!\\s*(?:${side}|동안|간))`);

/**
 * The day that a phrase such as "다음 주 금요일", "사흘 뒤" or "3일 전" means, as a day key; null for none. With
 * `isPast` the talk is of what was, so a weekday or a date that lies ahead means the one before.
 */
export function resolveDayPhrase(
  phrase: string,
  now: number,
  { isPast = false } = {},
): string | null {
  const text = foldSpaces(phrase);
  const today = new Date(now);
  const daysAway = (count: number) => toDayKey(addDays(today, count));

  const [, month, date] = /(\d{1,2})\s*월\s*(\d{1,2})\s*일/.exec(text) ?? [];
  if (month !== undefined) return yearlyDay(Number(month), Number(date), today, isPast);

  const named = namedDays.find(([words]) => words.test(text));
  if (named) return daysAway(named[1]);

  const [, count = '', way] = countedDays.exec(text) ?? [];
  if (way !== undefined) {
    const days = counts.get(count) ?? Number(count);
    return daysAway(way === '전' ? -days : days);
  }

  const week = weekWord.exec(text)?.[1];
  const sinceMonday = (today.getDay() + 6) % 7;
  const weekStart = (weekDistance.get(week ?? '') ?? 0) - sinceMonday;
  const [, letter] = /([일월화수목금토])요일/.exec(text) ?? [];
  if (letter !== undefined) {
    const weekday = weekdayLetters.findIndex((known) => known === letter);
    if (week !== undefined) return daysAway(weekStart + ((weekday + 6) % 7));
    const ahead = (weekday - today.getDay() + 7) % 7;
    return daysAway(isPast && ahead > 0 ? ahead - 7 : ahead);
  }
  if (text.includes('주말')) {
    const saturday = weekStart + 5;
    return daysAway(isPast && week === undefined && saturday > 0 ? saturday - 7 : saturday);
  }

  const [, day] = dayNumber.exec(text) ?? [];
  return day === undefined ? null : monthlyDay(Number(day), today, isPast);
}

/** A day of this year, or of the next one when it is long past. */
function yearlyDay(month: number, date: number, today: Date, isPast: boolean): string | null {
  const inYear = (ahead: number) => existingDay(today.getFullYear() + ahead, month, date);
  if (isPast) return firstPast([inYear(0), inYear(-1)], today);
  const day = inYear(0);
  return day !== null && daysBetween(day, toDayKey(today)) <= 60 ? day : inYear(1);
}

/** A day of this month, or of the next one when it was more than a week ago. */
function monthlyDay(date: number, today: Date, isPast: boolean): string | null {
  const inMonth = (ahead: number) => {
    const first = new Date(today.getFullYear(), today.getMonth() + ahead, 1);
    return existingDay(first.getFullYear(), first.getMonth() + 1, date);
  };
  if (isPast) return firstPast([inMonth(0), inMonth(-1)], today);
  const day = inMonth(0);
  return day !== null && daysBetween(day, toDayKey(today)) <= 7 ? day : inMonth(1);
}

const firstPast = (days: readonly (string | null)[], today: Date): string | null =>
  days.find((day) => day !== null && day <= toDayKey(today)) ?? null;

/** Null for a day that the calendar doesn't have. */
function existingDay(year: number, month: number, date: number): string | null {
  const day = new Date(year, month - 1, date);
  return day.getMonth() === month - 1 && day.getDate() === date ? toDayKey(day) : null;
}

const nearNames = new Map([
  [0, '오늘'],
  [-1, '어제'],
  [1, '내일'],
  [-2, '그저께'],
  [2, '모레'],
]);

/** A day as it is told today, such as "11/20 금, 사흘 전". */
export function relativeDayLabel(day: string, now: number): string {
  const date = parseDayKey(day);
  const head = `${date.getMonth() + 1}/${date.getDate()} ${weekdayLetters[date.getDay()]}`;
  const distance = daysBetween(toDayKey(now), day);
  const near = nearNames.get(distance);
  if (near !== undefined) return `${head}, ${near}`;
  return `${head}, ${spanText(Math.abs(distance))} ${distance < 0 ? '전' : '뒤'}`;
}

function spanText(days: number): string {
  if (days <= 7) return countWords.get(days) ?? `${days}일`;
  if (days < 14) return `${days}일`;
  return days < 60 ? `${Math.round(days / 7)}주` : `${Math.round(days / 30)}달`;
}
