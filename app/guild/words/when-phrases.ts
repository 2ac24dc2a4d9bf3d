import { addDays, toDayKey, twoDigits, weekdayLetters } from '~/grammar/days';

/** Where a phrase stands in a message. */
interface PhrasePlace {
  readonly index: number;
  readonly end: number;
}

type DayPhrase = PhrasePlace & { readonly date: Date };
type RangePhrase = PhrasePlace & { readonly from: Date; readonly to: Date };
type TimePhrase = PhrasePlace & { readonly time: string };

/** Days as "YYYY-MM-DD", times as "HH:MM", null for what a message doesn't name. */
export interface WhenReading {
  readonly date: string | null;
  readonly time: string | null;
  readonly endTime: string | null;
  /** The first and the last day of a week, a weekend or a month. */
  readonly from: string | null;
  readonly to: string | null;
}

const namedDays = new Map(Object.entries({ 오늘: 0, 내일: 1, 모레: 2, 글피: 3, 어제: -1 }));
const weekDistance = new Map(Object.entries({ 이번: 0, 다음: 7, 다다음: 14 }));
const week = '(이번|다다음|다음)\\s*주';
const dayPart = '(?:(오전|오후|아침|점심|저녁|밤|새벽)\\s*)?';
/** Not the beginnings of 뒤풀이 and 후배. */
const after = '(?:뒤|후)(?![풀배])';
const latePart = /[후녁밤심]$/;

type DayOrRange = { readonly date: Date } | { readonly from: Date; readonly to: Date };
/** Null for what only looks like a day, such as "13월 1일". */
type ReadDay = (found: RegExpExecArray, today: Date) => DayOrRange | null;

const mondayOf = (date: Date) => addDays(date, -((date.getDay() + 6) % 7));

const days = (from: Date, count: number): DayOrRange => ({ from, to: addDays(from, count - 1) });

const dayRules: readonly (readonly [phrase: RegExp, read: ReadDay])[] = [
  [
    /오늘|내일|모레|글피|어제/g,
    ([word], today) => ({ date: addDays(today, namedDays.get(word) ?? 0) }),
  ],
  [
    new RegExp(`(\\d{1,2})\\s*일\\s*${after}`, 'g'),
    ([, count], today) => ({ date: addDays(today, Number(count)) }),
  ],
  [
    new RegExp(`(?:${week}\\s*)?([일월화수목금토])요일`, 'g'),
    ([, weekWord, letter], today) => {
      const weekday = weekdayLetters.findIndex((known) => known === letter);
      if (weekWord === undefined)
        return { date: addDays(today, (weekday - today.getDay() + 7) % 7) };
      const distance = (weekDistance.get(weekWord) ?? 0) + ((weekday + 6) % 7);
      return { date: addDays(mondayOf(today), distance) };
    },
  ],
  [
    /(?:(\d{4})\s*년\s*)?(\d{1,2})\s*월\s*(\d{1,2})\s*일/g,
    ([, year, month, date], today) => calendarDay(year, Number(month), Number(date), today),
  ],
  [
    /(?<![\d:])(\d{1,2})\/(\d{1,2})(?![\d/])/g,
    ([, month, date], today) => calendarDay(undefined, Number(month), Number(date), today),
  ],
  [
    new RegExp(`${week}(?!\\s*[일월화수목금토]요일)`, 'g'),
    ([, word = ''], today) => days(addDays(mondayOf(today), weekDistance.get(word) ?? 0), 7),
  ],
  [/주말/g, (_, today) => days(addDays(mondayOf(today), 5), 2)],
  [
    /(이번|다음)\s*달/g,
    ([, word], today) => {
      const month = today.getMonth() + (word === '다음' ? 1 : 0);
      const year = today.getFullYear();
      return { from: new Date(year, month, 1), to: new Date(year, month + 1, 0) };
    },
  ],
];

/** Without a year it is this one, or the next when the day is long past. */
function calendarDay(
  year: string | undefined,
  month: number,
  date: number,
  today: Date,
): DayOrRange | null {
  if (month < 1 || month > 12 || date < 1 || date > 31) return null;
  if (year !== undefined) return { date: new Date(Number(year), month - 1, date) };
  const day = new Date(today.getFullYear(), month - 1, date);
  const isLongPast = day < addDays(today, -60);
  return { date: isLongPast ? new Date(today.getFullYear() + 1, month - 1, date) : day };
}

const placeOf = (found: RegExpExecArray): PhrasePlace => ({
  index: found.index,
  end: found.index + found[0].length,
});

/** The days and ranges of days that a message names, in the order of the text. */
function scanDatePhrases(message: string, now: number): readonly (DayPhrase | RangePhrase)[] {
  const today = addDays(new Date(now), 0);
  const phrases = dayRules.flatMap(([phrase, read]) =>
    [...message.matchAll(phrase)].flatMap((found) => {
      const day = read(found, today);
      return day ? [{ ...placeOf(found), ...day }] : [];
    }),
  );
  return phrases.toSorted((a, b) => a.index - b.index);
}

const clockPhrase = new RegExp(
  `${dayPart}(\\d{1,2})시(?:\\s*(\\d{1,2})\\s*분|\\s*(반))?|(?<!\\d)(\\d{1,2}):(\\d{2})(?!\\d)`,
  'g',
);

/** The clock times that a message names, in the order of the text. */
export function scanTimePhrases(message: string): readonly TimePhrase[] {
  return [...message.matchAll(clockPhrase)].flatMap((found) => {
    const [, part, spoken, minutes, half, hour, minute] = found;
    const hours = spoken === undefined ? Number(hour) : hourOfDay(Number(spoken), part);
    const past = Number(minute ?? minutes ?? (half ? 30 : 0));
    if (hours > 24 || past > 59) return [];
    return [{ ...placeOf(found), time: `${twoDigits(hours % 24)}:${twoDigits(past)}` }];
  });
}

function hourOfDay(hour: number, part: string | undefined): number {
  // Who says "3시" and nothing else means the afternoon.
  if (part === undefined) return hour >= 1 && hour <= 7 ? hour + 12 : hour;
  if (latePart.test(part)) return hour < 12 ? hour + 12 : hour;
  return hour === 12 ? 0 : hour;
}

/** Of several phrases the one to which something is moved ("금요일로"), otherwise the last. */
const pickMentioned = <Phrase extends PhrasePlace>(message: string, phrases: readonly Phrase[]) =>
  phrases.find(({ end }) => /^\s*(?:으로|로)/.test(message.slice(end))) ?? phrases.at(-1);

/** When something is to be, as a message tells it. */
export function readWhen(message: string, now: number = Date.now()): WhenReading {
  const phrases = scanDatePhrases(message, now);
  const day = pickMentioned(
    message,
    phrases.filter((phrase) => 'date' in phrase),
  );
  const range = phrases.find((phrase) => 'from' in phrase);
  return {
    date: day ? toDayKey(day.date) : null,
    from: range ? toDayKey(range.from) : null,
    to: range ? toDayKey(range.to) : null,
    ...readTimes(message),
  };
}

const otherDay = new RegExp(
  `(?<!\\d|월\\s*)\\d{1,2}\\s*일(?!\\s*(?:${after}|동안|간|짜리))|` +
    `(?:하루|이틀|사흘|나흘|닷새|엿새|이레|열흘)\\s*${after}`,
);
const weeksAway = new RegExp(`[\\d일한두세네몇]\\s*(?:주일?|달|개월)\\s*${after}`);

/** Whether a message names a day that isn't read: "25일", "사흘 뒤" or "2주 뒤 금요일". */
export const namesOtherDay = (message: string, { date }: WhenReading): boolean =>
  weeksAway.test(message) || (date === null && otherDay.test(message));

/** An end of which only the hour is said is the next such time: "저녁 6시부터 8시", "아침 6시부터 7시". */
function endAfter(start: string, end: string, spoken: number): string {
  if (spoken > 12) return end;
  const early = `${twoDigits(spoken % 12)}${end.slice(2)}`;
  const late = `${(spoken % 12) + 12}${end.slice(2)}`;
  return [early, late].find((time) => time > start) ?? early;
}

const hourSpan = `${dayPart}(?<!\\d)(\\d{1,2})\\s*[-~]\\s*(\\d{1,2})\\s*시(?!간)`;

function readTimes(message: string): Pick<WhenReading, 'time' | 'endTime'> {
  const times = scanTimePhrases(message);
  for (const [index, { end, time }] of times.entries()) {
    const next = times[index + 1];
    const between = next && message.slice(end, next.index).trim();
    if (!next || !/^(?:부터|에서|~|-)$/.test(between ?? '')) continue;
    const [, spoken = 24] = /^(\d+)시(?!간)/.exec(message.slice(next.index)) ?? [];
    return { time, endTime: endAfter(time, next.time, Number(spoken)) };
  }
  const [, part, from, to] = new RegExp(hourSpan).exec(message) ?? [];
  if (from !== undefined && Number(from) <= 24 && Number(to) <= 24) {
    const clock = (hour: number) => `${twoDigits(hour % 24)}:00`;
    const time = clock(hourOfDay(Number(from), part));
    return { time, endTime: endAfter(time, clock(Number(to)), Number(to)) };
  }
  return { time: pickMentioned(message, times)?.time ?? null, endTime: null };
}

const dayWords = new RegExp(
  `(?:${week}\\s*)?[일월화수목금토]요일|오늘|내일|모레|글피|` +
    `(?:\\d{4}\\s*년\\s*)?\\d{1,2}\\s*월\\s*\\d{1,2}\\s*일|\\d{1,2}/\\d{1,2}|\\d+\\s*일\\s*${after}`,
  'g',
);
const timeWords = new RegExp(
  `${hourSpan}|${dayPart}\\d{1,2}시(?:\\s*\\d{1,2}\\s*분|\\s*반)?|\\d{1,2}:\\d{2}`,
  'g',
);
const looseParticles = /(^|\s)(?:에서|에|부터|까지|으로|로|~|-)(?=\s|$)/g;

/** A title without the words that only say when. */
export const stripWhenWords = (title: string): string =>
  [dayWords, timeWords, looseParticles]
    .reduce((text, words) => text.replace(words, ' '), title)
    .replace(/\s+/g, ' ')
    .trim();
