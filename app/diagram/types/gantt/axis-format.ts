import { dayOfYear, isoWeek, monthNames, weekdayNames } from './calendar';

/** A text, or a number and how many digits it has at least. */
type Part = string | readonly [value: number, width: number];

const weekday = (date: Date) => weekdayNames[date.getDay()] ?? '';
const month = (date: Date) => monthNames[date.getMonth()] ?? '';

/** Whole weeks since the year's first day of that weekday; 0 before it. */
const weekFrom = (firstWeekday: number, date: Date): Part => [
  Math.floor((dayOfYear(date) + 6 - ((date.getDay() - firstWeekday + 7) % 7)) / 7),
  2,
];

function zone(date: Date): string {
  const minutes = -date.getTimezoneOffset();
  const size = Math.abs(minutes);
  const digits = [Math.floor(size / 60), size % 60].map((part) => String(part).padStart(2, '0'));
  return (minutes < 0 ? '-' : '+') + digits.join('');
}

const directives: ReadonlyMap<string, (date: Date) => Part> = new Map<string, (date: Date) => Part>(
  [
    ['a', (date) => weekday(date).slice(0, 3)],
    ['A', weekday],
    ['b', (date) => month(date).slice(0, 3)],
    ['B', month],
    ['c', (date) => formatAxisDate('%x, %X', date.getTime())],
    ['d', (date) => [date.getDate(), 2]],
    ['e', (date) => [date.getDate(), 2]],
    ['g', (date) => [isoWeek(date).year % 100, 2]],
    ['G', (date) => [isoWeek(date).year % 10_000, 4]],
    ['H', (date) => [date.getHours(), 2]],
    ['I', (date) => [date.getHours() % 12 || 12, 2]],
    ['j', (date) => [dayOfYear(date), 3]],
    ['L', (date) => [date.getMilliseconds(), 3]],
    ['m', (date) => [date.getMonth() + 1, 2]],
    ['M', (date) => [date.getMinutes(), 2]],
    ['p', (date) => (date.getHours() < 12 ? 'AM' : 'PM')],
    ['q', (date) => String(Math.floor(date.getMonth() / 3) + 1)],
    ['Q', (date) => String(date.getTime())],
    ['s', (date) => String(Math.floor(date.getTime() / 1000))],
    ['S', (date) => [date.getSeconds(), 2]],
    ['u', (date) => String(date.getDay() || 7)],
    ['U', (date) => weekFrom(0, date)],
    ['V', (date) => [isoWeek(date).week, 2]],
    ['w', (date) => String(date.getDay())],
    ['W', (date) => weekFrom(1, date)],
    ['x', (date) => formatAxisDate('%-m/%-d/%Y', date.getTime())],
    ['X', (date) => formatAxisDate('%-I:%M:%S %p', date.getTime())],
    ['y', (date) => [date.getFullYear() % 100, 2]],
    ['Y', (date) => [date.getFullYear() % 10_000, 4]],
    ['Z', zone],
  ],
);

const pads: ReadonlyMap<string, string> = new Map([
  ['-', ''],
  ['_', ' '],
  ['0', '0'],
]);

/** Writes a date as "%Y-%m-%d" and the like ask for. */
export function formatAxisDate(format: string, time: number): string {
  const date = new Date(time);
  return format.replace(/%([-_0]?)([^]?)/gu, (_, modifier: string, letter: string) => {
    const pad = pads.get(modifier) ?? (letter === 'e' ? ' ' : '0');
    // Microseconds are milliseconds with zeros behind them.
    if (letter === 'f') return `${padded(date.getMilliseconds(), 3, pad)}000`;
    const part = directives.get(letter)?.(date) ?? letter;
    return typeof part === 'string' ? part : padded(...part, pad);
  });
}

function padded(value: number, width: number, pad: string): string {
  const digits = String(Math.abs(value));
  return (value < 0 ? '-' : '') + (pad ? digits.padStart(width, pad) : digits);
}
