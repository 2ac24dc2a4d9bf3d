import { describe, expect, it } from 'vitest';

import { formatAxisDate } from './axis-format';
import { formatDate } from './date-format';
import { parseDate } from './date-reader';
import { addDuration, parseDuration } from './duration';
import { autoTicks, explicitTicks } from './ticks';

const time = (...fields: [number, number, number?, number?, number?, number?, number?]) => {
  const [year, month, ...rest] = fields;
  return new Date(year, month - 1, ...rest).getTime();
};
const iso = (at: number) => formatDate(at, 'YYYY-MM-DD HH:mm');
const day = (at: number) => formatDate(at, 'YYYY-MM-DD');

it.each([
  ['YYYY-MM-DD', '2024-01-05'],
  ['Do MMMM YYYY, h:mm A', '5th January 2024, 9:03 AM'],
  ['[Week] W, dddd ddd dd d', 'Week 1, Friday Fri Fr 5'],
  ['HH:mm:ss.SSS [[k] kk S', '09:03:07.045 [k 09 S'],
  ['YY M D Q GGGG WW x[ms]', '24 1 5 1 2024 01 1704'],
  ['ww', undefined],
])('%j writes %j', (format, text) => {
  const written = formatDate(time(2024, 1, 5, 9, 3, 7, 45), format);
  expect(format.includes('x') ? written?.slice(0, text?.length) : written).toBe(text);
});

it.each([
  ['2024-01-05', 'YYYY-MM-DD', '2024-01-05 00:00'],
  ['05/01/2024', 'DD/MM/YYYY', '2024-01-05 00:00'],
  ['2024', 'YYYY', '2024-01-01 00:00'],
  ['10:30', 'HH:mm', '2020-02-03 10:30'],
  ['12:05 AM', 'hh:mm A', '2020-02-03 00:05'],
  ['3rd March 24', 'Do MMMM YY', '2024-03-03 00:00'],
  ['5월 7일', 'M월 D일', '2020-05-07 00:00'],
  ['0099-12-31', 'YYYY-MM-DD', '0099-12-31 00:00'],
  ['2024-02-30', 'YYYY-MM-DD', undefined],
  ['2024-1-5', 'YYYY-MM-DD', undefined],
  ['0001', 'x', undefined],
  ['Smarch 1', 'MMMM D', undefined],
  ['1', '', undefined],
])('%j in %j is %j', (text, format, result) => {
  const read = parseDate(text, format, time(2020, 2, 3, 4));
  expect(read === undefined ? read : iso(read)).toBe(result);
});

it('reads seconds, milliseconds and zones', () => {
  expect(parseDate('60', 'X', 0)).toBe(60_000);
  expect(parseDate('60', 'x', 0)).toBe(60);
  const here = formatDate(0, 'YYYY-MM-DDTHH:mm:ssZ') ?? '';
  expect(parseDate(here, 'YYYY-MM-DDTHH:mm:ssZ', 0)).toBe(0);
});

it.each([
  ['%Y-%m-%d', '2024-01-05'],
  ['%-d %b|%e|%_m|%0e', '5 Jan| 5| 1|05'],
  ['%a %A %B %p %I %j %U %W %V %G %u %w', 'Fri Friday January AM 09 005 00 01 01 2024 5 5'],
  ['%x, %X %f %y %q %% %é %', '1/5/2024, 9:03:07 AM 045000 24 1 % é '],
])('the axis writes %j as %j', (format, text) => {
  expect(formatAxisDate(format, time(2024, 1, 5, 9, 3, 7, 45))).toBe(text);
});

it.each([
  ['1.5w', '2024-01-31', '2024-02-11'],
  ['3d', '2024-02-28', '2024-03-02'],
  ['1M', '2024-03-31', '2024-04-30'],
  ['1.9M', '2024-01-31', '2024-02-29'],
  ['1y', '2024-02-29', '2025-02-28'],
  ['36h', '2024-01-31', '2024-02-01'],
])('%s after %s is %s', (duration, start, end) => {
  const parsed = parseDuration(` ${duration} `);
  const from = parseDate(start, 'YYYY-MM-DD', 0) ?? NaN;
  expect(parsed && day(addDuration(from, parsed))).toBe(end);
});

it.each(['-3d', '3 d', '3D', '3', 'd', '1.d'])('%j is no duration', (text) => {
  expect(parseDuration(text)).toBeUndefined();
});

describe('ticks', () => {
  it.each([
    ['1week', '2024-01-01', '2024-01-31', '01-01 01-08 01-15 01-22 01-29'],
    ['2week', '2024-01-01', '2024-01-31', '01-01 01-15 01-29'],
    ['2day', '2024-01-28', '2024-02-03', '01-29 01-31 02-01 02-03'],
    ['3month', '2024-02-02', '2024-12-31', '04-01 07-01 10-01'],
    ['1minute', '2024-01-01', '2025-01-01', undefined],
    ['0day', '2024-01-01', '2024-01-02', undefined],
    ['1 day', '2024-01-01', '2024-01-02', undefined],
    ['2days', '2024-01-01', '2024-01-02', undefined],
    ['1year', '2024-01-01', '2024-01-02', undefined],
    ['1Day', '2024-01-01', '2024-01-02', undefined],
  ])('every %j', (text, start, end, dates) => {
    const [from = NaN, to = NaN] = [start, end].map((date) => parseDate(date, 'YYYY-MM-DD', 0));
    const ticks = explicitTicks(text, 'monday', from, to, 300);
    expect(ticks?.map((tick) => formatDate(tick, 'MM-DD')).join(' ')).toBe(dates);
  });

  it.each([
    [time(2024, 1, 1), time(2024, 1, 11), 5, '2024-01-01 00:00, 2024-01-03 00:00'],
    [time(2024, 1, 2), time(2027, 1, 1), 10, '2024-04-01 00:00, 2024-07-01 00:00'],
    [time(2024, 1, 1, 8, 1), time(2024, 1, 1, 8, 31), 10, '2024-01-01 08:05, 2024-01-01 08:10'],
    [time(1900, 2), time(2000, 1), 5, '1920-01-01 00:00, 1940-01-01 00:00'],
  ])('on boundaries of the calendar', (start, end, count, first) => {
    expect(autoTicks(start, end, count).slice(0, 2).map(iso).join(', ')).toBe(first);
  });

  it('one for a moment, whole milliseconds for a blink', () => {
    expect(autoTicks(5, 5, 4)).toEqual([5]);
    expect(autoTicks(0, 20, 4)).toEqual([0, 5, 10, 15, 20]);
  });
});
