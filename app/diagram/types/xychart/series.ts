import type { LabelLayout } from '../../kit/drawing/label-types';
import type { Point } from '../../layout/route-points';
import type { Plot } from './model';
import { shareOf, type Range, type Slots } from './scales';

const barShare = 0.7;
const widestBarGap = 2;
/** Points that stand closer together have no marks. */
const leastMarkedSlot = 12;

/** Where the data are drawn. */
export interface PlotArea {
  readonly isHorizontal: boolean;
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
  readonly range: Range;
  readonly slots: Slots;
}

/** The place of a share of the x axis and one of the y axis. */
export const placeAt = (area: PlotArea, along: number, up: number): Point =>
  area.isHorizontal
    ? { x: area.left + up * area.width, y: area.top + along * area.height }
    : { x: area.left + along * area.width, y: area.top + (1 - up) * area.height };

export interface Bar {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
  readonly value: number;
  /** It grows down, or to the left, from 0. */
  readonly isNegative: boolean;
}

/** How long the x axis is for each of its places, in px. */
export const slotLength = ({ isHorizontal, width, height, slots }: PlotArea): number =>
  (isHorizontal ? height : width) / slots.count;

const within = (share: number) => Math.max(0, Math.min(share, 1));

/** The bars of a plot: it is the `turn`-th of `count` plots whose bars share each place. */
export function barsOf(plot: Plot, turn: number, count: number, area: PlotArea): readonly Bar[] {
  const { isHorizontal, range, slots } = area;
  const step = (barShare * slotLength(area)) / count;
  const gap = count > 1 ? Math.min(widestBarGap, step / 5) : 0;
  const thickness = step - gap;
  const offset = (turn - (count - 1) / 2) * step - thickness / 2;
  const zero = within(shareOf(0, range));
  return plot.values.slice(0, slots.count).flatMap((value, index) => {
    if (!Number.isFinite(value)) return [];
    const end = within(shareOf(value, range));
    const along = slots.placeOf(index, plot);
    const low = placeAt(area, along, Math.min(zero, end));
    const high = placeAt(area, along, Math.max(zero, end));
    const box = isHorizontal
      ? { x: low.x, y: low.y + offset, width: high.x - low.x, height: thickness }
      : { x: high.x + offset, y: high.y, width: thickness, height: low.y - high.y };
    return [{ ...box, value, isNegative: end < zero }];
  });
}

export interface Line {
  /** Its pieces inside the range, each with its corners. */
  readonly pieces: readonly (readonly Point[])[];
  readonly marks: readonly Point[];
  readonly labels: readonly PointLabel[];
}

/** A label and the point that it belongs to. */
export interface PointLabel extends Point {
  readonly label: LabelLayout;
}

/** The line of a plot. It is cut where it leaves the range of the values. */
export function lineOf(plot: Plot, labels: readonly LabelLayout[], area: PlotArea): Line {
  const { range, slots } = area;
  const pieces: Point[][] = [];
  const inside: (Point & { readonly index: number })[] = [];
  let before: { readonly along: number; readonly up: number } | undefined;
  for (const [index, value] of plot.values.slice(0, slots.count).entries()) {
    if (!Number.isFinite(value)) {
      before = undefined;
      continue;
    }
    const next = { along: slots.placeOf(index, plot), up: shareOf(value, range) };
    const isInside = next.up >= 0 && next.up <= 1;
    if (isInside) inside.push({ ...placeAt(area, next.along, next.up), index });
    if (before) {
      const { along, up } = before;
      const at = (share: number) =>
        placeAt(area, along + share * (next.along - along), up + share * (next.up - up));
      const [entry, exit] = crossing(up, next.up);
      if (entry <= exit) {
        if (entry > 0 || up < 0 || up > 1) pieces.push([at(entry)]);
        pieces.at(-1)?.push(at(exit));
      }
    } else if (isInside) {
      pieces.push([placeAt(area, next.along, next.up)]);
    }
    before = next;
  }
  return {
    pieces,
    marks: slotLength(area) >= leastMarkedSlot ? inside : [],
    labels: inside.flatMap(({ x, y, index }) => {
      const label = labels[index];
      return label && label.height > 0 ? [{ x, y, label }] : [];
    }),
  };
}

/** Between which shares of the way from one height to another the way lies from 0 to 1; the first is larger if nowhere. */
function crossing(from: number, to: number): readonly [entry: number, exit: number] {
  const rise = to - from;
  if (rise === 0) return from >= 0 && from <= 1 ? [0, 1] : [1, 0];
  const atZero = -from / rise;
  const atOne = (1 - from) / rise;
  return [Math.max(0, Math.min(atZero, atOne)), Math.min(1, Math.max(atZero, atOne))];
}
