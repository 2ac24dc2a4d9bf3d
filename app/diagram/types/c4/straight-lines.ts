import { directionTo, type Point } from '../../layout/route-points';
import { onLine } from './label-piece';
import { outlinePoint, shapeEntry, type FormedBox } from './outlines';

const leftOf = ({ x, w }: FormedBox) => x - w / 2;
const rightOf = ({ x, w }: FormedBox) => x + w / 2;
const topOf = ({ y, h }: FormedBox) => y - h / 2;
const bottomOf = ({ y, h }: FormedBox) => y + h / 2;

/** Whether the second box lies in the first. */
export const contains = (outer: FormedBox, inner: FormedBox) =>
  leftOf(outer) <= leftOf(inner) &&
  rightOf(inner) <= rightOf(outer) &&
  topOf(outer) <= topOf(inner) &&
  bottomOf(inner) <= bottomOf(outer);

export interface Segment {
  readonly from: Point;
  readonly to: Point;
  readonly points: readonly [Point, Point];
  /** Its left side. */
  readonly normal: Point;
}

function segmentBetween(from: Point, to: Point): Segment {
  const { x, y } = directionTo(from, to);
  return { from, to, points: [from, to], normal: { x: -y, y: x } };
}

export const isWide = ({ from, to }: Segment) => Math.abs(to.x - from.x) > Math.abs(to.y - from.y);

/** The straight line between two boxes, from outline to outline. */
export function straightSegment(start: FormedBox, end: FormedBox, offset: number): Segment {
  if (contains(start, end)) return segmentBetween(...fromInside(start, end));
  if (contains(end, start)) {
    const [outside, inside] = fromInside(end, start);
    return segmentBetween(inside, outside);
  }
  const x = middleOfOverlap(leftOf(start), rightOf(start), leftOf(end), rightOf(end));
  const y =
    x === undefined
      ? middleOfOverlap(topOf(start), bottomOf(start), topOf(end), bottomOf(end))
      : undefined;
  const aligned = (box: FormedBox): Point => ({ x: x ?? box.x, y: y ?? box.y });
  const { normal } = segmentBetween(aligned(start), aligned(end));
  const moved = (box: FormedBox): Point => ({
    x: aligned(box).x + normal.x * offset,
    y: aligned(box).y + normal.y * offset,
  });
  const [from, to] = [moved(start), moved(end)];
  if (shapeEntry(start, to, from) <= 1 && shapeEntry(end, from, to) <= 1) {
    return segmentBetween(outlinePoint(start, to, from), outlinePoint(end, from, to));
  }
  return segmentBetween(outlinePoint(start, end, start), outlinePoint(end, start, end));
}

function middleOfOverlap(from: number, to: number, otherFrom: number, otherTo: number) {
  const [low, high] = [Math.max(from, otherFrom), Math.min(to, otherTo)];
  return low < high ? (low + high) / 2 : undefined;
}

/** The line from the nearest side of a box to one that lies in it. */
function fromInside(outer: FormedBox, inner: FormedBox): [Point, Point] {
  const sides: readonly (readonly [distance: number, point: Point])[] = [
    [leftOf(inner) - leftOf(outer), { x: leftOf(outer), y: inner.y }],
    [rightOf(outer) - rightOf(inner), { x: rightOf(outer), y: inner.y }],
    [bottomOf(outer) - bottomOf(inner), { x: inner.x, y: bottomOf(outer) }],
    [topOf(inner) - topOf(outer), { x: inner.x, y: topOf(outer) }],
  ];
  const least = Math.min(...sides.map(([distance]) => distance));
  const [, point = onLine] = sides.find(([distance]) => distance === least) ?? [];
  return [point, outlinePoint(inner, point, inner)];
}
