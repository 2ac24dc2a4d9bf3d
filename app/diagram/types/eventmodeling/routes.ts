import { path } from '../../kit/drawing/svg-path';
import { arrowInset } from '../../layout/markers';
import type { Box, MarkedPath } from '../../layout/records';
import { markedLine } from '../../layout/rounded-line';
import type { Point } from '../../layout/route-points';
import { segmentEntry } from '../../layout/segment-entry';

const leastOverlap = 16;
const mostInset = 24;
const inset = arrowInset('arrow_point');
const corner = 8;
const curveSteps = 12;
/** How far lines in one corridor lie apart, as long as there is room. */
const trackStep = 4;
const tracks = [0, 1, -1, 2, -2];

/** A box in its place; `row` counts the lanes from above. */
export interface RowBox extends Box {
  readonly row: number;
}

/** The free bands above, between and below the rows: their middles, from above. */
type Corridors = readonly number[];

/** Leads lines between boxes that stand in rows. */
export class RowRoutes {
  private readonly rows: readonly (readonly RowBox[])[];
  private readonly used = new Map<number, number>();

  constructor(
    boxes: readonly RowBox[],
    private readonly corridors: Corridors,
  ) {
    this.rows = corridors
      .slice(1)
      .map((_, row) =>
        boxes.filter((box) => box.row === row).sort((one, other) => one.x - other.x),
      );
  }

  /** The straight way, or a slight curve; around the boxes that stand in it. */
  route(source: RowBox, target: RowBox): MarkedPath {
    const [first, last] = [Math.min(source.row, target.row), Math.max(source.row, target.row)];
    const line = source.row === target.row ? alongRow(source, target) : acrossRows(source, target);
    const isFree = this.rows
      .slice(first, last + 1)
      .every((row) => row.every((box) => box === source || box === target || passes(line, box)));
    return isFree ? drawn(line) : this.around(source, target);
  }

  /** Through the corridors between the rows, and the gaps between the boxes of those rows that it crosses. */
  private around(source: RowBox, target: RowBox): MarkedPath {
    const isDown = target.row > source.row;
    const isOwnRow = target.row === source.row;
    // In its own row a line goes over the boxes.
    const first = isDown ? source.row + 1 : source.row;
    const last = isDown || isOwnRow ? target.row : target.row + 1;
    const step = isDown ? 1 : -1;
    const points: Point[] = [{ x: source.x, y: source.y + (step * source.h) / 2 }];
    let { x } = source;
    for (let corridor = first; corridor !== last + step; corridor += step) {
      const y = this.track(corridor);
      const crossed = this.rows[isDown ? corridor : corridor - 1] ?? [];
      const next = corridor === last ? target.x : gapNear(crossed, target.x);
      points.push({ x, y }, { x: next, y });
      x = next;
    }
    const side = isDown || isOwnRow ? -1 : 1;
    points.push({ x, y: target.y + (side * target.h) / 2 });
    return polyline(points);
  }

  private track(corridor: number): number {
    const count = this.used.get(corridor) ?? 0;
    this.used.set(corridor, count + 1);
    return (this.corridors[corridor] ?? 0) + trackStep * (tracks[count % tracks.length] ?? 0);
  }
}

/** The free place in a row that is nearest to `x`. */
function gapNear(row: readonly RowBox[], x: number): number {
  const [first] = row;
  const last = row.at(-1);
  if (!first || !last) return x;
  const margin = leastOverlap / 2;
  const gaps = row.map((box, index): readonly [from: number, to: number] => {
    const next = row[index + 1];
    return [box.x + box.w / 2 + margin, next ? next.x - next.w / 2 - margin : Infinity];
  });
  gaps.unshift([-Infinity, first.x - first.w / 2 - margin]);
  const places = gaps
    .filter(([from, to]) => to >= from)
    .map(([from, to]) => Math.min(Math.max(x, from), to));
  return places.reduce((best, place) => (Math.abs(place - x) < Math.abs(best - x) ? place : best));
}

interface Curve {
  readonly from: Point;
  readonly to: Point;
  /** It begins and ends upright. */
  readonly isUpright: boolean;
}

function alongRow(source: Box, target: Box): Curve {
  const way = target.x < source.x ? -1 : 1;
  return {
    from: { x: source.x + (way * source.w) / 2, y: source.y },
    to: { x: target.x - (way * target.w) / 2, y: target.y },
    isUpright: false,
  };
}

function acrossRows(source: Box, target: Box): Curve {
  const way = target.y < source.y ? -1 : 1;
  const left = Math.max(source.x - source.w / 2, target.x - target.w / 2);
  const right = Math.min(source.x + source.w / 2, target.x + target.w / 2);
  const aside = target.x < source.x ? -1 : 1;
  const near = ({ x, w }: Box, side: number) => x + side * (w / 2 - Math.min(mostInset, w / 4));
  const isAbove = right - left >= leastOverlap;
  return {
    from: {
      x: isAbove ? (left + right) / 2 : near(source, aside),
      y: source.y + (way * source.h) / 2,
    },
    to: {
      x: isAbove ? (left + right) / 2 : near(target, -aside),
      y: target.y - (way * target.h) / 2,
    },
    isUpright: true,
  };
}

/** Whether a line leaves a box alone. */
function passes({ from, to, isUpright }: Curve, box: Box): boolean {
  if (Math.min(from.x, to.x) > box.x + box.w / 2 || Math.max(from.x, to.x) < box.x - box.w / 2) {
    return true;
  }
  let before = from;
  for (let step = 1; step <= curveSteps; step++) {
    const t = step / curveSteps;
    const share = isUpright ? t * t * (3 - 2 * t) : t;
    // With both controls at half the height, the curve is slow in its middle.
    const height = isUpright ? 1.5 * t * (1 - t) + t ** 3 : t;
    const point = {
      x: from.x + (to.x - from.x) * share,
      y: from.y + (to.y - from.y) * height,
    };
    if (segmentEntry(box, before, point) <= 1) return false;
    before = point;
  }
  return true;
}

function drawn({ from, to, isUpright }: Curve): MarkedPath {
  if (!isUpright || from.x === to.x) return polyline([from, to]);
  const way = Math.sign(to.y - from.y);
  const middle = (from.y + to.y) / 2;
  return {
    d: path`M${from.x},${from.y}C${from.x},${middle} ${to.x},${middle} ${to.x},${to.y - way * inset}`,
    sx: from.x,
    sy: from.y,
    sdx: 0,
    sdy: -way,
    ex: to.x,
    ey: to.y,
    edx: 0,
    edy: way,
  };
}

/** A line with an arrow at its end. */
export const polyline = (points: readonly Point[]): MarkedPath =>
  markedLine(points, corner, 0, inset);
