import type { LabelLayout } from '../../kit/drawing/label-types';
import type { Box } from '../../layout/records';
import type { PlacedPoint } from './points';

/** Between the quadrants. */
const gap = 4;
const textMargin = 8;

export type Area = Readonly<Box>;

/** A text with its middle. */
export interface PlacedText {
  readonly label: LabelLayout;
  readonly x: number;
  readonly y: number;
}

export interface PlacedQuadrant {
  readonly number: number;
  readonly box: Area;
  readonly text: PlacedText;
}

/** Parts the plot into four, each with its text: in its middle, or where there are points, above these. */
export function placeQuadrants(
  plot: Area,
  points: readonly PlacedPoint[],
  makeText: (number: number, maxWidth: number) => LabelLayout,
  topPadding: number,
): readonly PlacedQuadrant[] {
  const w = Math.max(0, (plot.w - gap) / 2);
  const h = Math.max(0, (plot.h - gap) / 2);
  const dx = (plot.w - w) / 2;
  const dy = (plot.h - h) / 2;
  const offsets = [
    [dx, -dy],
    [-dx, -dy],
    [-dx, dy],
    [dx, dy],
  ] as const;
  return offsets.map(([offsetX, offsetY], index) => {
    const box = { x: plot.x + offsetX, y: plot.y + offsetY, w, h };
    const label = makeText(index + 1, w - 2 * textMargin);
    const text =
      points.length > 0
        ? placeBesidePoints(box, label, points, topPadding)
        : { label, x: box.x, y: box.y };
    return { number: index + 1, box, text };
  });
}

/** At the top; where a point lies there, in one of the corners or at the bottom. */
function placeBesidePoints(
  box: Area,
  label: LabelLayout,
  points: readonly PlacedPoint[],
  padding: number,
): PlacedText {
  const { width, height: h } = label;
  const w = width + textMargin;
  const up = (box.h - h) / 2 - padding;
  const aside = Math.max(0, (box.w - w) / 2 - textMargin);
  const spots = [-up, up].flatMap((dy) =>
    [0, -aside, aside].map((dx) => ({ x: box.x + dx, y: box.y + dy, w, h })),
  );
  const free = spots.find((spot) => !points.some((point) => overlap(spot, pointArea(point))));
  const { x, y } = free ?? { x: box.x, y: box.y - up };
  return { label, x, y };
}

export const pointArea = ({ x, y, reach }: PlacedPoint): Area => ({
  x,
  y,
  w: 2 * reach,
  h: 2 * reach,
});

/** Boxes without an area cover nothing. */
export const overlap = (one: Area, other: Area): boolean =>
  other.w > 0 &&
  other.h > 0 &&
  Math.abs(one.x - other.x) < (one.w + other.w) / 2 &&
  Math.abs(one.y - other.y) < (one.h + other.h) / 2;
