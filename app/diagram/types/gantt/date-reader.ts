import { monthNames, localTime } from './calendar';
import { bracketPieces, formatDate } from './date-format';

/** What was read of a date so far. Months count from 1. */
interface DateFields {
  year?: number;
  month?: number;
  day?: number;
  /** The day counts even when it is 0. */
  dayGiven?: boolean;
  week?: number;
  hours?: number;
  minutes?: number;
  seconds?: number;
  milliseconds?: number;
  afternoon?: boolean;
  /** What is added to these fields, in minutes, to have them in UTC. */
  offset?: number;
}

interface TokenReader {
  readonly pattern: RegExp;
  /** Returns false for a text that only looks right. */
  read(fields: DateFields, text: string): boolean;
}

const oneOrTwo = /\d\d?/;
const two = /\d\d/;
/** Digits that begin in the middle of others begin no word: looking from each of them would take long. */
const word = /(?<!\d)\d*[^-_:/.,()\s\d]+/;

type NumberField = Exclude<keyof DateFields, 'dayGiven' | 'afternoon'>;

const number = (pattern: RegExp, field: NumberField, scale = 1): TokenReader => ({
  pattern,
  read(fields, text) {
    fields[field] = Number(text) * scale;
    return true;
  },
});

const monthName = (names: readonly string[]): TokenReader => ({
  pattern: word,
  read(fields, text) {
    fields.month = names.indexOf(text) + 1;
    return fields.month > 0;
  },
});

const meridiem = (afternoon: string): TokenReader => ({
  pattern: word,
  read(fields, text) {
    fields.afternoon = text === afternoon;
    return true;
  },
});

const zone: TokenReader = {
  pattern: /[+-]\d\d:?(?:\d\d)?|Z/,
  read(fields, text) {
    const [, sign, hours = 0, minutes = 0] = /([+-])(\d\d):?(\d\d)?/.exec(text) ?? [];
    const size = Number(hours) * 60 + Number(minutes);
    fields.offset = sign === '+' ? -size : size;
    return true;
  },
};

const readers: ReadonlyMap<string, TokenReader> = new Map([
  ['A', meridiem('PM')],
  ['a', meridiem('pm')],
  [
    'Q',
    {
      pattern: /\d/,
      read(fields: DateFields, text: string) {
        fields.month = (Number(text) - 1) * 3 + 1;
        return true;
      },
    },
  ],
  ['S', number(/\d/, 'milliseconds', 100)],
  ['SS', number(two, 'milliseconds', 10)],
  ['SSS', number(/\d{3}/, 'milliseconds')],
  ['s', number(oneOrTwo, 'seconds')],
  ['ss', number(oneOrTwo, 'seconds')],
  ['m', number(oneOrTwo, 'minutes')],
  ['mm', number(oneOrTwo, 'minutes')],
  ['H', number(oneOrTwo, 'hours')],
  ['HH', number(oneOrTwo, 'hours')],
  ['h', number(oneOrTwo, 'hours')],
  ['hh', number(oneOrTwo, 'hours')],
  ['D', number(oneOrTwo, 'day')],
  ['DD', number(two, 'day')],
  [
    'Do',
    {
      pattern: word,
      read(fields, text) {
        const day = Number.parseInt(text, 10);
        Object.assign(fields, { day, dayGiven: true });
        return !Number.isNaN(day);
      },
    },
  ],
  ['w', number(oneOrTwo, 'week')],
  ['ww', number(two, 'week')],
  ['M', number(oneOrTwo, 'month')],
  ['MM', number(two, 'month')],
  ['MMM', monthName(monthNames.map((name) => name.slice(0, 3)))],
  ['MMMM', monthName(monthNames)],
  ['Y', number(/[+-]?\d+/, 'year')],
  [
    'YY',
    {
      pattern: two,
      read(fields, text) {
        fields.year = Number(text) + (Number(text) > 68 ? 1900 : 2000);
        return true;
      },
    },
  ],
  ['YYYY', number(/\d{4}/, 'year')],
  ['Z', zone],
  ['ZZ', zone],
]);

const tokens = /[-_:/.,()\s]+|A|a|Q|YYYY|YY|Y|ww?|M{1,4}|Do|DD?|hh?|HH?|mm?|ss?|S{1,3}|z|ZZ?/g;

/** A token to read, or the length of a text to pass. */
type FormatPart = TokenReader | number;

let known: { readonly format: string; readonly parts: readonly FormatPart[] | undefined } = {
  format: '',
  parts: [],
};

/** A chart reads all its dates by one format, so the last one is kept. Nothing for formats that can't be read by. */
function partsOf(format: string): readonly FormatPart[] | undefined {
  if (known.format !== format) {
    const pieces = [...bracketPieces(format)];
    const isReadable = !pieces.some(({ text, isLiteral }) => !isLiteral && /l/i.test(text));
    const parts = pieces.flatMap(({ text, isLiteral }): readonly FormatPart[] =>
      isLiteral
        ? [text.length]
        : Array.from(text.matchAll(tokens), ([token]) => readers.get(token) ?? token.length),
    );
    known = { format, parts: isReadable ? parts : undefined };
  }
  return known.parts;
}

/**
 * Reads a date leniently: its parts may stand anywhere behind what the format has between them. What it doesn't say comes
 * from the reference date.
 */
function readDateFields(text: string, format: string, reference: number): number | undefined {
  if (format === 'x' || format === 'X') return Number(text) * (format === 'X' ? 1000 : 1);
  const parts = partsOf(format);
  if (!parts) return undefined;
  const fields: DateFields = {};
  let rest = text;
  let passed = 0;
  for (const part of parts) {
    if (typeof part === 'number') {
      passed += part;
      continue;
    }
    const found = part.pattern.exec(rest.slice(passed))?.[0];
    if (found === undefined || !part.read(fields, found)) return undefined;
    const at = rest.indexOf(found);
    rest = rest.slice(0, at) + rest.slice(at + found.length);
  }
  return timeOf(fields, new Date(reference));
}

function timeOf(fields: DateFields, reference: Date): number | undefined {
  const { hours = 0, minutes = 0, seconds = 0, milliseconds = 0, afternoon, offset, week } = fields;
  const hasMonth = fields.year !== undefined || fields.month !== undefined;
  const day =
    fields.day || fields.dayGiven ? (fields.day ?? 0) : hasMonth ? 1 : reference.getDate();
  const year = fields.year || reference.getFullYear();
  const month = fields.month ?? (fields.year === undefined ? reference.getMonth() + 1 : 1);
  const isHalfDay = afternoon !== undefined && fields.hours !== undefined && hours <= 12;
  const hour = isHalfDay ? (hours % 12) + (afternoon ? 12 : 0) : hours;
  if (offset !== undefined) {
    const date = new Date(0);
    date.setUTCFullYear(year, month - 1, day);
    return date.setUTCHours(hour, minutes + offset, seconds, milliseconds);
  }
  if (week !== undefined) return undefined;
  return localTime(year, month - 1, day, hour, minutes, seconds, milliseconds);
}

/** Reads a date that is written exactly as the format would write it. */
export function parseDate(text: string, format: string, reference: number): number | undefined {
  if (!format) return undefined;
  const time = readDateFields(text, format, reference);
  return time !== undefined && formatDate(time, format) === text ? time : undefined;
}
