import { addDays, addMonths, dayLength, localTime, startOfDay } from './calendar';

/** Steps through the calendar. */
export interface TimeInterval {
  /** The boundary at this time or before it. */
  floor(time: number): number;
  offset(time: number, count: number): number;
  /** The field of the calendar whose multiples longer steps stand on. */
  readonly field?: (date: Date) => number;
  /** How many values the field has. */
  readonly cycle: number;
  /** The usual length. */
  readonly ms: number;
}

/** From the shortest on. */
export const timeUnits = [
  'millisecond',
  'second',
  'minute',
  'hour',
  'day',
  'week',
  'month',
  'year',
] as const;
type TimeUnit = (typeof timeUnits)[number];

const second = 1_000;
const minute = 60 * second;
const hour = 60 * minute;
const weekLength = 7 * dayLength;
export const yearLength = 365 * dayLength;

// What passes is taken away: setting the minutes of a time in an hour that comes twice would lead into the first one.
const millisecondsOf = (date: Date) => date.getMilliseconds();
const secondsOf = (date: Date) => date.getSeconds() * second + millisecondsOf(date);
const minutesOf = (date: Date) => date.getMinutes() * minute + secondsOf(date);

const clockInterval = (
  ms: number,
  passed: (date: Date) => number,
  field: (date: Date) => number,
  cycle: number,
): TimeInterval => ({
  floor: (time) => time - passed(new Date(time)),
  offset: (time, count) => time + count * ms,
  field,
  cycle,
  ms,
});

const units: Readonly<Record<TimeUnit, TimeInterval>> = {
  millisecond: {
    floor: (time) => time,
    offset: (time, count) => time + count,
    cycle: Infinity,
    ms: 1,
  },
  second: clockInterval(second, millisecondsOf, (date) => date.getSeconds(), 60),
  minute: clockInterval(minute, secondsOf, (date) => date.getMinutes(), 60),
  hour: clockInterval(hour, minutesOf, (date) => date.getHours(), 24),
  day: {
    floor: startOfDay,
    offset: addDays,
    field: (date) => date.getDate() - 1,
    cycle: 31,
    ms: dayLength,
  },
  week: weekInterval(0),
  month: {
    floor: (time) => firstDay(time, (date) => date.getMonth()),
    offset: addMonths,
    field: (date) => date.getMonth(),
    cycle: 12,
    ms: 30 * dayLength,
  },
  year: yearInterval(1),
};

function firstDay(time: number, month: (date: Date) => number): number {
  const date = new Date(time);
  return localTime(date.getFullYear(), month(date));
}

function weekInterval(firstWeekday: number): TimeInterval {
  return {
    floor: (time) => startOfDay(addDays(time, -((new Date(time).getDay() - firstWeekday + 7) % 7))),
    offset: (time, count) => addDays(time, 7 * count),
    cycle: Infinity,
    ms: weekLength,
  };
}

function yearInterval(step: number): TimeInterval {
  return {
    floor: (time) => localTime(Math.floor(new Date(time).getFullYear() / step) * step, 0),
    offset: (time, count) => addMonths(time, 12 * step * count),
    cycle: Infinity,
    ms: yearLength,
  };
}

/** Whole units between two times as the calendar counts them: days that are shorter or longer count as days. */
function unitsBetween(from: number, to: number, length: number): number {
  const moved = new Date(to).getTimezoneOffset() - new Date(from).getTimezoneOffset();
  return Math.floor((to - from - moved * minute) / length);
}

/** Every so many units. Weeks begin on that weekday, counted from Sunday. */
export function intervalFor(unit: TimeUnit, step: number, firstWeekday: number): TimeInterval {
  const base = unit === 'week' ? weekInterval(firstWeekday) : units[unit];
  if (step <= 1) return base;
  if (unit === 'year') return yearInterval(step);
  if (unit === 'millisecond') {
    return {
      ...base,
      floor: (time) => Math.floor(time / step) * step,
      offset: (time, count) => time + count * step,
    };
  }
  if (unit === 'week') {
    const first = base.floor(0);
    return {
      ...base,
      floor(time) {
        const start = base.floor(time);
        const rest = unitsBetween(first, start, weekLength) % step;
        return base.offset(start, -((rest + step) % step));
      },
      offset: (time, count) => base.offset(time, step * count),
    };
  }
  return alignedInterval(base, step);
}

/** Steps on multiples of the calendar's field, which begins anew with the next larger unit. */
function alignedInterval(base: TimeInterval, step: number): TimeInterval {
  const isOff = (time: number) => (base.field?.(new Date(time)) ?? 0) % step > 0;
  return {
    ...base,
    floor(time) {
      let start = base.floor(time);
      while (isOff(start)) start = base.floor(start - 1);
      return start;
    },
    offset(time, count) {
      let end = time;
      for (let index = 0; index < count; index++) {
        do end = base.offset(end, 1);
        while (isOff(end));
      }
      return end;
    },
  };
}
