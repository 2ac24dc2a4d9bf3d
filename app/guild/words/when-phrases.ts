import { addDays, daysBetween, minutesToClock, parseDayKey, toDayKey } from '~/grammar/days';

import {
  lengthPattern,
  minutesIn,
  scanTimePhrases,
  type ClockPhrase,
  type PhrasePlace,
} from './clock-phrases';
import { resolveDayPhrase } from './day-phrases';
import { dayCounts, scanDatePhrases, type DayPhrase } from './day-places';

/*
 * When something is to be, as people say it. The days and times of a message are found where they stand; what stands
 * side by side is one moment ("4월 5일 월요일 3시"); and of several moments the words behind them tell which is meant.
 */

/** Days as "YYYY-MM-DD", times as "HH:MM", null for what a message doesn't name. */
export interface WhenReading {
  readonly date: string | null;
  readonly time: string | null;
  readonly endTime: string | null;
  /** The first and the last day of a week, a weekend or a month. */
  readonly from: string | null;
  readonly to: string | null;
  /** The time lies behind the midnight that ends the day, which isn't named. */
  readonly isNextDay: boolean;
  /** What is named and can't be told for sure. */
  readonly unclear: 'day' | 'time' | null;
  /** It goes on for several days, or comes again. */
  readonly isSeries: boolean;
}

/** A day, a time or both, and what the message says behind them. */
interface Moment extends PhrasePlace {
  readonly day: DayPhrase | null;
  readonly clock: ClockPhrase | null;
  readonly behind: string;
}

const isOneDay = (day: DayPhrase | null): day is DayPhrase & { readonly from: string } =>
  day !== null && day.from !== null && day.from === day.to;

/** Of two days side by side the one that counts: "4월 5일 월요일". Null for "내일 금요일", which are two. */
function sameDay(one: DayPhrase, other: DayPhrase): DayPhrase {
  if (!isOneDay(one)) return other;
  if (!isOneDay(other) || one.from === other.from || one.isNumbered !== other.isNumbered) {
    return isOneDay(other) && other.isNumbered ? other : one;
  }
  return { ...one, from: null, to: null };
}

/** The moments of which a message speaks, in the order of the text. */
function readMoments(message: string, now: number, isPast = false): readonly Moment[] {
  const moments: Moment[] = [];
  const phrases = [
    ...scanDatePhrases(message, now, isPast).map((day) => ({ ...placeOf(day), day, clock: null })),
    ...scanTimePhrases(message).map((clock) => ({ ...placeOf(clock), day: null, clock })),
  ].toSorted((a, b) => a.index - b.index);
  for (const phrase of phrases) {
    const { end } = phrase;
    const behind = message.slice(end);
    const last = moments.at(-1);
    const between = last && message.slice(last.end, phrase.index);
    const isBeside =
      between !== undefined &&
      (/^(?:\([일월화수목금토]\))?[\s,()]*$/.test(between) ||
        // "토요일에 3시"
        (last?.clock === null && phrase.clock !== null && /^에\s*$/.test(between)));
    if (!last || !isBeside || (last.clock && phrase.clock)) {
      moments.push({ ...phrase, behind });
      continue;
    }
    const day = last.day && phrase.day ? sameDay(last.day, phrase.day) : (last.day ?? phrase.day);
    moments.splice(-1, 1, {
      index: last.index,
      end,
      day,
      clock: last.clock ?? phrase.clock,
      behind,
    });
  }
  // In "내일 3시 말고 4시에" only the time goes.
  return moments.map((moment) =>
    moment.day && moment.clock && /^\s*말고/.test(moment.behind)
      ? { ...moment, clock: null, behind: '' }
      : moment,
  );
}

const placeOf = ({ index, end }: PhrasePlace): PhrasePlace => ({ index, end });

// What the words behind a moment tell of it.
/** "금요일로 옮겨 줘" */
const isGoal = ({ behind }: Moment) =>
  /^(?:까지)?\s*(?:으로|로)(?![가-힣]|\s*말고)|^(?:으로|로)(?=[옮바변미당늦부해하])/.test(behind);
/** "금요일 말고", "어제 말한 치과" */
const isBesides = ({ behind }: Moment) =>
  /^\s*말고|^에?\s*(?:말|얘기|이야기|부탁|약속)\s*(?:한|했던|하던)/.test(behind);
/** "목요일에서", "내일 거" */
const isLeft = ({ behind }: Moment) => /^\s*(?:에서|말고|(?:거|꺼|것)(?![가-힣]))/.test(behind);

const pickMentioned = (moments: readonly Moment[]): Moment | undefined =>
  moments.findLast(isGoal) ??
  moments.find(({ day, clock }) => day && clock) ??
  moments.find(({ behind }) => /^에(?!서)/.test(behind)) ??
  moments.at(-1);

const repeats =
  /매일(?!경제|유업|신문)|매[주월달년]|(?:일주일|[한두]\s*[주달])에\s*[\d한두세]\s*번|격주|평일|[일욜주말달월날해틀흘]마다|월수금|화목토|(?<![가-힣])[일월화수목금토]\s*[,·/]\s*[일월화수목금토](?![가-힣])/;
/** "목금 3시", but not "수목 드라마 내일 9시". */
const joinedDays = /(?<![가-힣])(?:월화|화수|수목|목금|금토|토일)[수목금토일]*(?=\s)/;
const lasts = new RegExp(
  `\\d\\s*박(?=\\s|\\d|$)|(?:${dayCounts})\\s*(?:간(?![담식호병])|동안|내내)`,
);

/** "금요일부터 일요일까지", "내일부터", "내일이나 모레" */
function isManyDays({ end, day, clock, behind }: Moment, next: Moment | undefined): boolean {
  if (!day) return false;
  const between = next?.day ? behind.slice(0, next.index - end) : '';
  return (
    day.isLasting ||
    /^\s*(?:이?[나랑]|하고|[와과]|또는)\s*$/.test(between) ||
    (/^\s*부터/.test(behind) && (clock === null || between !== ''))
  );
}

/** Whether a message speaks of more than one day, as "매주 월요일" does. */
const isSeries = (message: string, moments: readonly Moment[]): boolean =>
  repeats.test(message) ||
  lasts.test(message) ||
  (joinedDays.test(message) && !moments.some(({ day }) => day)) ||
  moments.some((moment, at) => isManyDays(moment, moments[at + 1]));

function readingOf(moments: readonly Moment[], now: number): Omit<WhenReading, 'isSeries'> {
  const today = toDayKey(now);
  const meant = moments.filter((moment) => !isBesides(moment));
  const named = meant.filter(({ day }) => isOneDay(day));
  const toCome = named.filter(({ day }) => (day?.from ?? '') >= today);
  const full = toCome.filter(({ clock }) => clock);
  // Of "금요일 3시 발표 준비 내일 10시에" nobody can tell which is meant.
  const isOpen = new Set(full.map(({ day }) => day?.from)).size > 1 && !full.some(isGoal);
  const dated = isOpen ? undefined : pickMentioned(toCome.length > 0 ? toCome : named);
  const clocks = meant.filter(({ clock }) => clock);
  const timed = clocks.findLast(isGoal) ?? (dated?.clock ? dated : pickMentioned(clocks));
  const { start = null, stop = null } = timed?.clock ?? {};
  const isNight = start !== null && start >= 1_440;
  const day = dated?.day?.from ?? null;
  const span = meant.find((moment) => moment.day?.from && !isOneDay(moment.day))?.day;
  const isUnclearDay =
    isOpen || (day === null && meant.some((moment) => moment.day?.from === null));
  return {
    date: day !== null && isNight ? toDayKey(addDays(parseDayKey(day), 1)) : day,
    time: start === null ? null : minutesToClock(start % 1_440),
    endTime: stop === null ? null : minutesToClock(stop % 1_440),
    from: span?.from ?? null,
    to: span?.to ?? null,
    isNextDay: day === null && isNight,
    unclear: isUnclearDay ? 'day' : timed && start === null ? 'time' : null,
  };
}

/** When something is to be, as a message tells it. */
export function readWhen(message: string, now: number = Date.now()): WhenReading {
  const moments = readMoments(message, now);
  return { ...readingOf(moments, now), isSeries: isSeries(message, moments) };
}

/** By how much a plan moves: days, or minutes. Negative for earlier. */
interface Shift {
  readonly days: number;
  readonly minutes: number;
}

const shiftPattern = new RegExp(
  `(?:(?<length>${lengthPattern})|(?<days>${dayCounts}))\\s*(?:정도|쯤)?만?\\s*(?:더\\s*)?` +
    '(?:(?<earlier>앞|당[기겨길]|땡|일찍|빨리)|뒤로|늦|미[루뤄룰뤘]|연기)',
);

/** "한 시간 미뤄 줘" and "하루 당겨 줘"; null where nothing of the kind is said. */
function readShift(message: string, now: number): Shift | null {
  const { length, days, earlier } = shiftPattern.exec(message)?.groups ?? {};
  const later = days === undefined ? null : resolveDayPhrase(`${days} 뒤`, now);
  if (length === undefined && later === null) return null;
  const way = earlier === undefined ? 1 : -1;
  return {
    days: later === null ? 0 : way * daysBetween(toDayKey(now), later),
    minutes: length === undefined ? 0 : way * minutesIn(length),
  };
}

/** How a message moves a plan. */
export interface MoveReading {
  /** Which plan it is: the one of "내일 팀 회의" or "3시 팀 회의". */
  readonly which: Omit<WhenReading, 'isSeries'>;
  readonly goal: WhenReading;
  readonly shift: Shift | null;
}

/** Reads an order to move the plan of that name. What stands before the name tells which plan it is. */
export function readMove(message: string, name: string, now: number): MoveReading {
  const said = readShift(message, now);
  const text = said ? message.replace(shiftPattern, ' ') : message;
  const moments = readMoments(text, now);
  const shift = moments.some(isGoal) ? null : said;
  const [word = name] = name.split(' ');
  const at = text.indexOf(word);
  // What the talk was about already needs no name.
  const unnamed = moments.some(isGoal) ? Infinity : 0;
  const nameEnd = at < 0 ? unnamed : at + word.length;
  const goals = moments.filter(
    (moment) => isGoal(moment) || (!shift && moment.index >= nameEnd && !isLeft(moment)),
  );
  return {
    which: readingOf(
      moments.filter((moment) => !goals.includes(moment)),
      now,
    ),
    goal: { ...readingOf(goals, now), isSeries: isSeries(text, goals) },
    shift,
  };
}

/** The words of a message that say when, without what stands around them. */
export const whenWords = (message: string, now: number): string =>
  readMoments(message, now)
    .map(({ index, end }) => message.slice(index, end))
    .join(' ');

/** Not "만나기로 했지?", which asks for what is to come. */
export const tellsOfPast = (message: string): boolean =>
  /(?<!기로\s*)했|갔|봤|왔|만났|먹었/.test(message);

/** The days of which a question speaks, from the first to the last: null for none, "unclear" where one isn't known. */
export function readAskedDays(
  message: string,
  now: number,
): { readonly from: string; readonly to: string } | 'unclear' | null {
  const days = readMoments(message, now, tellsOfPast(message)).flatMap((moment) =>
    moment.day && !isBesides(moment) ? moment.day : [],
  );
  const known = days.flatMap(({ from, to }) => (from && to ? [from, to] : [])).toSorted();
  const [from] = known;
  const to = known.at(-1);
  if (from !== undefined && to !== undefined) return { from, to };
  return days.length > 0 ? 'unclear' : null;
}

const looseParticles = /(^|\s)(?:에서|에|의|부터|까지|으로|로|~|-)(?=\s|$)/g;

/** A title without the words that only say when. */
export function stripWhenWords(title: string): string {
  const days = scanDatePhrases(title, Date.now()).filter(
    (day) => isOneDay(day) && !/^(?:어제|그|지난|저번)/.test(title.slice(day.index)),
  );
  const clocks = scanTimePhrases(title).filter(({ start }) => start !== null);
  return [...days, ...clocks]
    .toSorted((a, b) => b.index - a.index)
    .reduce((text, { index, end }) => `${text.slice(0, index)} ${text.slice(end)}`, title)
    .replace(looseParticles, ' ')
    .replace(/\s+/g, ' ')
    .trim();
}
