import type { Box } from '../../layout/records';
import type { Point } from '../../layout/route-points';
import { segmentEntry } from '../../layout/segment-entry';

/** What a shape looks like; the name is that of the kit's shape. */
export type Form = 'rect' | 'person' | 'cyl' | 'h-cyl';

export interface FormedBox extends Box {
  readonly form: Form;
}

/** How far the caps of cylinders reach. */
export const capOf = ({ form, w, h }: FormedBox): number =>
  form === 'cyl' ? Math.min(12, Math.max(6, w / 14)) : form === 'h-cyl' ? Math.min(12, h / 4) : 0;

const headRadius = 13;
const shoulders = 26;

/** How far along the line from one point to the other, from 0 to 1, it enters the outline; Infinity when it passes by. */
export function shapeEntry(box: FormedBox, from: Point, to: Point): number {
  const { form, x, y, w, h } = box;
  if (form === 'rect') return segmentEntry(box, from, to);
  if (form === 'person') {
    const body = { x, y: y + shoulders / 2, w, h: h - shoulders };
    const head = { x, y: y - h / 2 + headRadius + 1, w: 2 * headRadius, h: 2 * headRadius };
    return Math.min(segmentEntry(body, from, to), ellipseEntry(head, from, to));
  }
  const cap = capOf(box);
  const isUpright = form === 'cyl';
  const body = isUpright ? { x, y, w, h: h - 2 * cap } : { x, y, w: w - 2 * cap, h };
  const caps = [-1, 1].map((side) =>
    isUpright
      ? { x, y: y + side * (h / 2 - cap), w, h: 2 * cap }
      : { x: x + side * (w / 2 - cap), y, w: 2 * cap, h },
  );
  return Math.min(
    segmentEntry(body, from, to),
    ...caps.map((ellipse) => ellipseEntry(ellipse, from, to)),
  );
}

/** `segmentEntry` for the ellipse in a box. */
function ellipseEntry({ x, y, w, h }: Readonly<Box>, from: Point, to: Point): number {
  // In units of its radii it is a circle around (0, 0).
  const start = { x: (2 * (from.x - x)) / w, y: (2 * (from.y - y)) / h };
  const step = { x: (2 * (to.x - from.x)) / w, y: (2 * (to.y - from.y)) / h };
  const square = step.x ** 2 + step.y ** 2;
  const half = start.x * step.x + start.y * step.y;
  const outside = start.x ** 2 + start.y ** 2 - 1;
  if (outside <= 0) return 0;
  const root = half ** 2 - square * outside;
  if (square === 0 || root < 0) return Infinity;
  const entry = (-half - Math.sqrt(root)) / square;
  return entry >= 0 && entry <= 1 ? entry : Infinity;
}

/** The place on the outline where the line from a point outside enters it; the end of the line when it doesn't. */
export function outlinePoint(box: FormedBox, from: Point, to: Point): Point {
  const share = Math.min(1, shapeEntry(box, from, to));
  return { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share };
}

/** A line along the side of a shape that comes nearer than this looks like its border. */
export const besideShape = 5;

/** Whether a line of straight pieces touches a shape, or comes nearer to it than `margin`. */
export function hits(shape: FormedBox, points: readonly Point[], margin = 0): boolean {
  const box = margin > 0 ? { ...shape, w: shape.w + 2 * margin, h: shape.h + 2 * margin } : shape;
  for (let index = 1; index < points.length; index++) {
    const from = points[index - 1];
    const to = points[index];
    if (from && to && isNear(box, from, to) && shapeEntry(box, from, to) <= 1) return true;
  }
  return false;
}

/** Whether the boxes around a piece of a line and around a shape meet: most don't, which is quickly told. */
export const isNear = ({ x, y, w, h }: Readonly<Box>, from: Point, to: Point): boolean =>
  Math.abs(from.x + to.x - 2 * x) <= Math.abs(from.x - to.x) + w &&
  Math.abs(from.y + to.y - 2 * y) <= Math.abs(from.y - to.y) + h;
