/** Where a phrase stands in a message. */
export interface PhrasePlace {
  readonly index: number;
  readonly end: number;
}

/** Minutes from the midnight that begins the day that is meant, so that "밤 12시" is 1440. */
export interface ClockPhrase extends PhrasePlace {
  /** Null for what no clock shows, such as "25시". */
  readonly start: number | null;
  readonly stop: number | null;
}

const hourWords = '한 두 세 네 다섯 여섯 일곱 여덟 아홉 열 열한 열두'.split(' ');
const ones = ['', ...'일이삼사오육칠팔구'.split('')];
/** 일 to 오십구, as minutes and days are counted. */
export const countWords: ReadonlyMap<string, number> = new Map(
  ['', '십', '이십', '삼십', '사십', '오십']
    .flatMap((tens, ten) => ones.map((one, at) => [tens + one, 10 * ten + at] as const))
    .slice(1),
);
/** Not "세 시 이분이랑", which is about a person. */
const minuteWords = [...countWords.keys()].filter((word) => word === '오' || word.includes('십'));

const numberOf = (word: string): number =>
  countWords.get(word) ?? (hourWords.indexOf(word) + 1 || Number(word));

/** "열한" begins with "열", so the longer words come first. */
const anyOf = (words: Iterable<string>) =>
  [...words].toSorted((a, b) => b.length - a.length).join('|');

const part = '오전|오후|아침|점심|낮|저녁|밤|새벽';
const latinPart = '(?<![A-Za-z])[AaPp]\\.?[Mm](?![A-Za-z])\\.?';
/** Words for numbers begin a word, or follow one that they are often written together with. */
const wordStart = `(?<=^|[^가-힣]|${part}|오늘|일|낼|모레|글피|욜|에|서|터)`;
const count = `(?:(?<![\\d.:/])\\d{1,2}|${wordStart}(?:${anyOf(hourWords)}))`;
const minutes = `(?:\\d{1,3}|${anyOf(minuteWords)})\\s*분`;
const half = '반(?![장찬상])';

const clockPattern = new RegExp(
  `(?:(?<part>${part}|${latinPart})에?\\s*)?(?:${[
    // Not "3시간" and "두 시험".
    `(?<hour>${count})\\s*시(?![간작험즌절적설름]|리즈|스템)` +
      // Also "3시30".
      `(?:\\s*(?<past>${minutes}|(?<=시)[0-5]\\d(?![\\d명개]))(?<before>\\s*전(?=\\s|에|$))?|\\s*(?<half>${half}))?`,
    `(?<![\\d.:/-])(?<latin>\\d{1,2}(?::\\d{2})?)\\s*(?<behind>${latinPart})`,
    '(?<![\\d:])(?<shown>\\d{1,2}:\\d{2})(?![\\d:])',
    // The first hour of "2-4시".
    '(?<![\\d.:/-])(?<first>\\d{1,2})(?=\\s*[-~]\\s*\\d{1,2}\\s*시(?!간))',
    '(?<turn>정오|자정)',
  ].join('|')})`,
  'g',
);

interface Clock extends PhrasePlace {
  readonly time: number | null;
  /** Said without the half of the day. */
  readonly isOpen: boolean;
}

function readClock(found: RegExpExecArray): Clock {
  const {
    hour,
    past,
    before,
    half: isHalf,
    latin,
    shown = latin,
    first,
    turn,
  } = found.groups ?? {};
  const { behind, part: said = behind } = found.groups ?? {};
  const place = { index: found.index, end: found.index + found[0].length };
  if (turn !== undefined) return { ...place, time: turn === '정오' ? 720 : 1_440, isOpen: false };
  const [written = '', over = '0'] = shown?.split(':') ?? [
    hour ?? first,
    past?.replace(/\s*분/, ''),
  ];
  const hours = numberOf(written);
  const rest = isHalf === undefined ? numberOf(over) : 30;
  if (hours > 24 || rest > 59) return { ...place, time: null, isOpen: false };
  const isExact = said === undefined && written.startsWith('0');
  const time =
    60 * (isExact ? hours : hourOfDay(hours, said)) + (before === undefined ? rest : -rest);
  return { ...place, time, isOpen: said === undefined && !isExact && hours <= 12 };
}

/** The hour as a day counts it; the night that ends the day goes on after 24. */
function hourOfDay(hour: number, said = ''): number {
  const isAfterMidnight = (said === '밤' && hour <= 4) || (hour === 12 && /밤|저녁/.test(said));
  if (isAfterMidnight) return 24 + (hour % 12);
  if (/오후|저녁|밤|^p/i.test(said)) return hour < 12 ? hour + 12 : hour;
  if (/오전|아침|새벽|^a/i.test(said)) return hour === 12 ? 0 : hour;
  // Who says "3시" and nothing else means the afternoon.
  return hour >= 1 && hour <= 7 ? hour + 12 : hour;
}

/** The end of a span, of which mostly the hour alone is said: "저녁 6시부터 8시", "9시부터 6시". */
function stopAfter(start: number, { time, isOpen }: Clock): number | null {
  if (time === null || !isOpen) return time;
  const times = [0, 720, 1_440].map((halves) => (time % 720) + halves);
  return times.find((later) => later > start) ?? time;
}

/** The times of which a message speaks, in the order of the text. */
export function scanTimePhrases(message: string): readonly ClockPhrase[] {
  const clocks = Array.from(message.matchAll(clockPattern), readClock);
  return clocks.flatMap((clock, at) => {
    const { index, end, time: start } = clock;
    if (start === null) return { index, end, start, stop: null };
    const before = clocks[at - 1];
    if (before && areJoined(message, before, clock)) return [];
    const next = clocks[at + 1];
    if (next && areJoined(message, clock, next)) {
      return { index, end: next.end, start, stop: stopAfter(start, next) };
    }
    const [length] = new RegExp(`^\\s*부터\\s*(?:${lengthPattern})`).exec(message.slice(end)) ?? [];
    if (length === undefined) return { index, end, start, stop: null };
    return { index, end: end + length.length, start, stop: start + minutesIn(length) };
  });
}

/** Whether two phrases are the ends of one span: "3시부터 5시", but not "3시에서 5시로", which moves something. */
export const areJoined = (message: string, { end }: PhrasePlace, next: PhrasePlace): boolean =>
  /^\s*(?:부터|에서|[-~])\s*$/.test(message.slice(end, next.index)) &&
  !(message.startsWith('에서', end) && /^\s*로/.test(message.slice(next.end)));

/** How long something takes: "한 시간 반", "30분". */
export const lengthPattern = `${count}\\s*시간(?:\\s*${half}|\\s*${minutes})?|(?<![\\d가-힣])${minutes}`;

export function minutesIn(length: string): number {
  const [, hours = '0'] = /(\S+?)\s*시간/.exec(length) ?? [];
  const [, rest = '0'] = /(\d+|[일이삼사오육칠팔구십]+)\s*분/.exec(length) ?? [];
  return 60 * numberOf(hours) + (length.endsWith('반') ? 30 : numberOf(rest));
}

const hoursAhead = new RegExp(`(?:${lengthPattern})\\s*(?:뒤|후|있다)`);

/** Whether a message tells how far off something is, but not when: "3시간 뒤에". */
export const namesOnlyLength = (message: string): boolean => hoursAhead.test(message);

/** "저녁에", "오전으로" */
export const namesPartOfDay = (message: string): boolean =>
  new RegExp(`(?:${part})(?:때|쯤)?(?:에|엔|으로|로)(?![가-힣]|\\s*있)`).test(message);
