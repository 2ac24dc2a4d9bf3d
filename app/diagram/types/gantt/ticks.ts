import { niceFactor } from '../../kit/drawing/nice-steps';
import { weekdayNames } from './calendar';
import { intervalFor, timeUnits, yearLength, type TimeInterval } from './intervals';

const steps = (
  [
    ['second', 1],
    ['second', 5],
    ['second', 15],
    ['second', 30],
    ['minute', 1],
    ['minute', 5],
    ['minute', 15],
    ['minute', 30],
    ['hour', 1],
    ['hour', 3],
    ['hour', 6],
    ['hour', 12],
    ['day', 1],
    ['day', 2],
    ['week', 1],
    ['month', 1],
    ['month', 3],
    ['year', 1],
  ] as const
).map(([unit, step]) => {
  const interval = intervalFor(unit, step, 0);
  return { interval, duration: step * interval.ms };
});

/** The boundaries from start to end; nothing when there are more than `maxCount`. */
function intervalTicks(
  interval: TimeInterval,
  start: number,
  end: number,
  maxCount: number,
): readonly number[] | undefined {
  const ticks: number[] = [];
  const next = (time: number) => interval.floor(interval.offset(time, 1));
  let last = -Infinity;
  for (let tick = next(interval.floor(start - 1)); tick <= end && tick > last; tick = next(tick)) {
    if (ticks.length === maxCount) return undefined;
    ticks.push(tick);
    last = tick;
  }
  return ticks;
}

/** A step of 1, 2 or 5 times a power of ten that gives about so many. */
function niceStep(start: number, end: number, count: number): number {
  const raw = (end - start) / Math.max(0, count);
  const power = 10 ** Math.floor(Math.log10(raw));
  return power * niceFactor(raw / power);
}

/** The ticks that an author asks for, such as "2day"; nothing when that doesn't read or gives too many. */
export function explicitTicks(
  text: string,
  weekday: string,
  start: number,
  end: number,
  maxCount: number,
): readonly number[] | undefined {
  const [, digits, word] = /^([1-9]\d*)([a-z]+)$/.exec(text) ?? [];
  const unit = timeUnits.find((name) => name === word);
  if (!unit || unit === 'year') return undefined;
  const step = Number(digits);
  const firstWeekday = weekdayNames.findIndex((name) => name.toLowerCase() === weekday);
  const interval = intervalFor(unit, step, Math.max(0, firstWeekday));
  const least = Math.min(step, interval.cycle) * interval.ms;
  return (end - start) / least > maxCount
    ? undefined
    : intervalTicks(interval, start, end, maxCount);
}

/** About so many ticks on the calendar's own boundaries. */
export function autoTicks(start: number, end: number, count: number): readonly number[] {
  const interval = autoInterval(start, end, count);
  return intervalTicks(interval, start, end, 4 * count + 8) ?? [];
}

function autoInterval(start: number, end: number, count: number): TimeInterval {
  const target = (end - start) / count;
  const longer = steps.findIndex(({ duration }) => duration > target);
  const above = steps[longer];
  if (!above) {
    const years = niceStep(start / yearLength, end / yearLength, count);
    return intervalFor('year', Math.max(1, years), 0);
  }
  const below = steps[longer - 1];
  if (!below) return intervalFor('millisecond', Math.max(1, niceStep(start, end, count)), 0);
  // As ratios go: as many times too many as too few.
  return target / below.duration < above.duration / target ? below.interval : above.interval;
}
