import { niceFactor } from '../../kit/drawing/nice-steps';
import type { LinearAxis, Plot, XyChartModel } from './model';

const mostTicks = 100;
const fewestSteps = 2;
const mostSteps = 10;
/** Beyond these, differences and steps would no longer be numbers. */
const greatestValue = 1e300;
const leastValue = 1e-290;
/** An end of an axis that lies so close to a tick is one. */
const tolerance = 1e-9;

/** What an axis reaches over; `from` is the larger end where the author turned it round. */
export interface Range {
  readonly from: number;
  readonly to: number;
}

/** Where a value lies on an axis: 0 at its beginning, 1 at its end. */
export const shareOf = (value: number, { from, to }: Range): number => (value - from) / (to - from);

const limited = (value: number) =>
  Math.abs(value) < leastValue ? 0 : Math.max(-greatestValue, Math.min(value, greatestValue));

/** The range that the author gave an axis, if it is one. */
export function givenRange({ min, max }: LinearAxis): Range | undefined {
  if (!Number.isFinite(min) || !Number.isFinite(max)) return undefined;
  const range = { from: limited(min), to: limited(max) };
  return range.from === range.to ? undefined : range;
}

/** What the values of all plots reach over. Bars stand on 0. */
export function valueRange({ plots }: XyChartModel): Range {
  let [from, to] = [Infinity, -Infinity];
  for (const value of plots.flatMap(({ values }) => values)) {
    if (!Number.isFinite(value)) continue;
    from = Math.min(from, limited(value));
    to = Math.max(to, limited(value));
  }
  if (from > to) [from, to] = [0, 0];
  if (plots.some(({ type }) => type === 'bar')) {
    from = Math.min(from, 0);
    to = Math.max(to, 0);
  }
  if (from !== to) return { from, to };
  return from === 0
    ? { from: 0, to: 1 }
    : { from: from - Math.abs(from) / 2, to: to + Math.abs(to) / 2 };
}

/** A step of 1, 2 or 5 times a power of ten. Small ones are told by how many make 1, so that ticks print as 0.3. */
interface Step {
  readonly size: number;
  readonly perUnit: number;
}

const valueAt = (index: number, { size, perUnit }: Step) => (index * size) / perUnit;
const indexOf = (value: number, { size, perUnit }: Step) => (value * perUnit) / size;

/** The step that parts an axis `length` px long into pieces of about `spacing`. */
function stepFor({ from, to }: Range, length: number, spacing: number): Step {
  const count = Math.max(fewestSteps, Math.min(Math.floor(length / spacing), mostSteps));
  const raw = Math.abs(to - from) / count;
  const exponent = Math.floor(Math.log10(raw));
  const power = Number(`1e${Math.abs(exponent)}`);
  return exponent < 0
    ? { size: 1, perUnit: power / niceFactor(raw * power) }
    : { size: power * niceFactor(raw / power), perUnit: 1 };
}

/** The multiples of a step on an axis. */
function multiples({ from, to }: Range, step: Step): readonly number[] {
  const [least, greatest] = from < to ? [from, to] : [to, from];
  let first = Math.round(indexOf(least, step));
  if (valueAt(first, step) < least) first++;
  let last = Math.round(indexOf(greatest, step));
  if (valueAt(last, step) > greatest) last--;
  const count = Math.min(last - first + 1, mostTicks);
  return Array.from({ length: count > 0 ? count : 0 }, (_, index) => valueAt(first + index, step));
}

export const ticksIn = (range: Range, length: number, spacing: number): readonly number[] =>
  multiples(range, stepFor(range, length, spacing));

/** The same after the range was widened to begin and end at a tick. */
export function widenToTicks(range: Range, length: number, spacing: number) {
  const step = stepFor(range, length, spacing);
  const widened = {
    from: valueAt(Math.floor(indexOf(range.from, step) + tolerance), step),
    to: valueAt(Math.ceil(indexOf(range.to, step) - tolerance), step),
  };
  return { range: widened, ticks: multiples(widened, step) };
}

/** How the places of the x axis share its length. */
export interface Slots {
  readonly count: number;
  /** What lies before the first point and after the last one, as a share of the axis. */
  readonly inset: number;
  /** Where a plot's point lies, as a share of the axis. */
  readonly placeOf: (index: number, plot: Plot) => number;
}

export function slotsOf({ xAxis, plots }: XyChartModel): Slots {
  const hasBars = plots.some(({ type }) => type === 'bar');
  if (xAxis.type === 'band') {
    const count = Math.max(1, xAxis.categories.length);
    return { count, inset: 0.5 / count, placeOf: (index) => (index + 0.5) / count };
  }
  const count = plots.reduce((most, { places }) => Math.max(most, places), 1);
  const inset = hasBars ? 0.5 / count : 0;
  const alone = givenRange(xAxis) ? 0 : 0.5;
  return {
    count,
    inset,
    placeOf: (index, { places }) =>
      inset + (places > 1 ? index / (places - 1) : alone) * (1 - 2 * inset),
  };
}
