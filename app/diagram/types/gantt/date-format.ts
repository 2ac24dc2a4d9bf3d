import { isoWeek, monthNames, weekdayNames } from './calendar';

const twoDigits = (value: number) => String(value).padStart(2, '0');

function ordinal(day: number): string {
  const isTeen = day > 10 && day < 20;
  return `${day}${(isTeen ? undefined : ['th', 'st', 'nd', 'rd'][day % 10]) ?? 'th'}`;
}

function zone(date: Date, colon: string): string {
  // Zones of older times were not in step with the quarters of an hour.
  const minutes = -Math.round(date.getTimezoneOffset() / 15) * 15 || 0;
  const size = Math.abs(minutes);
  return `${minutes < 0 ? '-' : '+'}${twoDigits(Math.floor(size / 60))}${colon}${twoDigits(size % 60)}`;
}

const weekday = (date: Date) => weekdayNames[date.getDay()] ?? '';
const month = (date: Date) => monthNames[date.getMonth()] ?? '';
const meridiem = (date: Date) => (date.getHours() < 12 ? 'am' : 'pm');

type Writer = (date: Date) => string | number;

const writers: ReadonlyMap<string, Writer> = new Map<string, Writer>([
  ['Q', (date) => Math.floor(date.getMonth() / 3) + 1],
  ['Do', (date) => ordinal(date.getDate())],
  ['GGGG', (date) => isoWeek(date).year],
  ['W', (date) => isoWeek(date).week],
  ['WW', (date) => twoDigits(isoWeek(date).week)],
  ['k', (date) => date.getHours() || 24],
  ['kk', (date) => twoDigits(date.getHours() || 24)],
  ['X', (date) => Math.floor(date.getTime() / 1000)],
  ['x', (date) => date.getTime()],
  ['YYYY', (date) => String(date.getFullYear()).padStart(4, '0')],
  ['YY', (date) => String(date.getFullYear()).slice(-2)],
  ['M', (date) => date.getMonth() + 1],
  ['MM', (date) => twoDigits(date.getMonth() + 1)],
  ['MMM', (date) => month(date).slice(0, 3)],
  ['MMMM', month],
  ['D', (date) => date.getDate()],
  ['DD', (date) => twoDigits(date.getDate())],
  ['d', (date) => date.getDay()],
  ['dd', (date) => weekday(date).slice(0, 2)],
  ['ddd', (date) => weekday(date).slice(0, 3)],
  ['dddd', weekday],
  ['H', (date) => date.getHours()],
  ['HH', (date) => twoDigits(date.getHours())],
  ['h', (date) => date.getHours() % 12 || 12],
  ['hh', (date) => twoDigits(date.getHours() % 12 || 12)],
  ['a', meridiem],
  ['A', (date) => meridiem(date).toUpperCase()],
  ['m', (date) => date.getMinutes()],
  ['mm', (date) => twoDigits(date.getMinutes())],
  ['s', (date) => date.getSeconds()],
  ['ss', (date) => twoDigits(date.getSeconds())],
  ['SSS', (date) => String(date.getMilliseconds()).padStart(3, '0')],
  ['Z', (date) => zone(date, ':')],
  ['ZZ', (date) => zone(date, '')],
]);

const tokens =
  /Q|wo|ww?|WW?|zzz|z|gggg|GGGG|Do|X|x|kk?|YYYY|YY|M{1,4}|DD(?!o)|D|d{1,4}|HH?|hh?|a|A|mm?|ss?|SSS|ZZ?/g;
const unsupported = /^(?:w|z|gggg)/;

/** What stands in square brackets in a format is text. Gives the pieces in their order. */
export function* bracketPieces(
  format: string,
): Generator<{ readonly text: string; readonly isLiteral: boolean }> {
  let at = 0;
  for (;;) {
    const open = format.indexOf('[', at);
    const close = open < 0 ? -1 : format.indexOf(']', open);
    if (close < 0) break;
    yield { text: format.slice(at, open), isLiteral: false };
    yield { text: format.slice(open + 1, close), isLiteral: true };
    at = close + 1;
  }
  yield { text: format.slice(at), isLiteral: false };
}

/** Writes a date as "YYYY-MM-DD" and the like ask for; nothing when the format holds a token that nobody can write. */
export function formatDate(time: number, format: string): string | undefined {
  const date = new Date(time);
  if (Number.isNaN(date.getTime())) return 'Invalid Date';
  let text = '';
  for (const piece of bracketPieces(format || 'YYYY-MM-DDTHH:mm:ssZ')) {
    let isSupported = true;
    text += piece.isLiteral
      ? piece.text
      : piece.text.replace(tokens, (token) => {
          if (unsupported.test(token)) isSupported = false;
          return String(writers.get(token)?.(date) ?? '');
        });
    if (!isSupported) return undefined;
  }
  return text;
}
