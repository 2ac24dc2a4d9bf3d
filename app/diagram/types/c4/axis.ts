import type { Point } from '../../layout/route-points';
import type { Side } from '../../layout/sides';
import { outlinePoint, type FormedBox } from './outlines';
import type { RouteGrid } from './route-grid';

/** How near lines come to the corners of a shape. */
const portMargin = 8;

/** A box as seen along one axis and across it, so that one rule serves lines that run either way. */
export class Axis {
  constructor(private readonly isLevel: boolean) {}

  along = (point: Point): number => (this.isLevel ? point.x : point.y);
  across = (point: Point): number => (this.isLevel ? point.y : point.x);
  length = ({ w, h }: FormedBox): number => (this.isLevel ? w : h);
  breadth = ({ w, h }: FormedBox): number => (this.isLevel ? h : w);
  point = (along: number, across: number): Point =>
    this.isLevel ? { x: along, y: across } : { x: across, y: along };

  /** The side of a box at the end of the axis, or at its beginning. */
  side = (isEnd: boolean): Side =>
    this.isLevel ? (isEnd ? 'right' : 'left') : isEnd ? 'bottom' : 'top';
}

/** Where a line may leave a side of a box: nearer to the box that it leads to, which lies on the side of `turn`. */
export function portsOf(
  box: FormedBox,
  side: Side,
  middle: number,
  breadth: number,
  turn: number,
  grid: RouteGrid,
): readonly number[] {
  const reach = breadth / 2 - portMargin;
  return grid.ports(box, side, middle + (turn * breadth) / 4, middle - reach, middle + reach);
}

/** A line through the corners whose ends lie on the outlines, on the way to a point in each box. */
export const withEnds = (
  start: FormedBox,
  end: FormedBox,
  corners: readonly Point[],
  inStart: Point,
  inEnd: Point,
): readonly Point[] => [
  outlinePoint(start, corners[0] ?? inEnd, inStart),
  ...corners,
  outlinePoint(end, corners.at(-1) ?? inStart, inEnd),
];
