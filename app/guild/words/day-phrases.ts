import { addDays, daysBetween, parseDayKey, toDayKey, weekdayLetters } from '~/grammar/days';

import { foldSpaces } from './blanks';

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

/** Years from this one. */
const nearYears = new Map(
  Object.entries({ 재작년: -2, 작년: -1, 지난해: -1, 올해: 0, 내년: 1, 후년: 2, 내후년: 2 }),
);
/** Weeks or months from this one, by the word before "주" or "달". */
const nearSpans = new Map(
  Object.entries({
    지지난: -2,
    지난: -1,
    저번: -1,
    이번: 0,
    다음: 1,
    담: 1,
    내: 1,
    다음다음: 2,
    다다음: 2,
  }),
);
/** Also "내달" and "내주 수요일", but not "내주었다". */
const spanWord =
  '(지지난|지난|저번|이번|다음\\s*다음|다다음|다음|(?<![가-힣])(?:담|내(?=달|주(?:\\s|에))))\\s*';

/** Not the beginnings of 뒤풀이, 후배, 전시, 전화 and 전주, which often follow a day. */
const side = '(뒤|후|전)(?![풀배시화주])';
const countedDays = new RegExp(
  `((?<!\\d)\\d{1,5}|${[...counts.keys()].join('|')})\\s*일?\\s*${side}`,
);
const weekCounts = new Map(
  Object.entries({ 한: 1, 두: 2, 세: 3, 네: 4, 일: 1, 이: 2, 삼: 3, 사: 4 }),
);
const countedWeeks = new RegExp(
  `(?<![가-힣\\d])(\\d{1,2}|${[...weekCounts.keys()].join('|')})\\s*주일?\\s*${side}`,
);
/** With these, a weekday or a number is no day near today: "내년 첫 금요일", "두 달 뒤 금요일", "3월 말 금요일". */
const farOff = new RegExp(
  `재?작년|지난해|내년|후년|\\d\\s*월|(?:지난|저번|다음|담)\\s*달|(?:달|개월)\\s*${side}`,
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

  const [, day] = dayNumber.exec(text) ?? [];
  const [, month, date] = /(\d{1,2})\s*월\s*(\d{1,2})\s*일/.exec(text) ?? [];
  if (month !== undefined) {
    const year = yearIn(text, today);
    if (year !== null) return existingDay(year, Number(month), Number(date));
    return yearlyDay(Number(month), Number(date), today, isPast);
  }
  const months = spansAway(text, '달');
  if (months !== null && day !== undefined) return dayOfMonth(Number(day), today, months);

  const counted = countedWeeksIn(text);
  const named = namedDays.find(([words]) => words.test(text));
  if (named && counted === null) return daysAway(named[1]);

  const [, count = '', way] = countedDays.exec(text) ?? [];
  if (way !== undefined) {
    const days = counts.get(count) ?? Number(count);
    return daysAway(way === '전' ? -days : days);
  }
  if (farOff.test(text)) return null;

  const weeks = counted ?? spansAway(text, '주');
  const sinceMonday = (today.getDay() + 6) % 7;
  const weekStart = 7 * (weeks ?? 0) - sinceMonday;
  const [, letter] = /([일월화수목금토])요일/.exec(text) ?? [];
  if (letter !== undefined) {
    const weekday = weekdayLetters.findIndex((known) => known === letter);
    if (weeks !== null) return daysAway(weekStart + ((weekday + 6) % 7));
    const ahead = (weekday - today.getDay() + 7) % 7;
    return daysAway(isPast && ahead > 0 ? ahead - 7 : ahead);
  }
  if (text.includes('주말')) {
    const saturday = weekStart + 5;
    return daysAway(isPast && weeks === null && saturday > 0 ? saturday - 7 : saturday);
  }
  if (counted !== null) return daysAway(7 * counted);
  return day === undefined ? null : monthlyDay(Number(day), today, isPast);
}

/** The year that a text names, such as "내년" or "2028년"; null for none. */
function yearIn(text: string, today: Date): number | null {
  const [, year] = /(\d{4})\s*년/.exec(text) ?? [];
  if (year !== undefined) return Number(year);
  const [word = ''] = /재작년|작년|지난해|올해|내년|내후년|후년/.exec(text) ?? [];
  const distance = nearYears.get(word);
  return distance === undefined ? null : today.getFullYear() + distance;
}

/** How many weeks away "2주 뒤" or "한 주 전" is; null where nothing of the kind is said. */
function countedWeeksIn(text: string): number | null {
  const [, word = '', way] = countedWeeks.exec(text) ?? [];
  if (way === undefined) return null;
  const weeks = weekCounts.get(word) ?? Number(word);
  return way === '전' ? -weeks : weeks;
}

/** How many weeks or months from this one a text names, as in "다음 주"; null for none. */
function spansAway(text: string, unit: '주' | '달'): number | null {
  const [, word = ''] = new RegExp(spanWord + unit).exec(text) ?? [];
  return nearSpans.get(word.replace(' ', '')) ?? null;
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
  const inMonth = (ahead: number) => dayOfMonth(date, today, ahead);
  if (isPast) return firstPast([inMonth(0), inMonth(-1)], today);
  const day = inMonth(0);
  return day !== null && daysBetween(day, toDayKey(today)) <= 7 ? day : inMonth(1);
}

/** A day of the month that lies so many months ahead. */
function dayOfMonth(date: number, today: Date, ahead: number): string | null {
  const first = new Date(today.getFullYear(), today.getMonth() + ahead, 1);
  return existingDay(first.getFullYear(), first.getMonth() + 1, date);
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
