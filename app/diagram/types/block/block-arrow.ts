import { svgNum } from '../../engine/svg-text';

// Arrows that are blocks: fat ones around a label, pointing where their author says.

/** The directions of an arrow. */
export interface ArrowDirections {
  readonly right: boolean;
  readonly left: boolean;
  readonly up: boolean;
  readonly down: boolean;
}

/** How far a head reaches beyond the shaft on each side. */
export const wingDepth = 7;
const longestHead = 20;
/** Of the small heads on an arrow that points along both axes. */
const notchDepth = 12;
const widestNotch = 10;

export function readDirections(words: readonly string[] = []): ArrowDirections {
  const has = (...wanted: readonly string[]) =>
    words.some((word) => wanted.includes(word.trim().toLowerCase()));
  return {
    right: has('right', 'x'),
    left: has('left', 'x'),
    up: has('up', 'y'),
    down: has('down', 'y'),
  };
}

/** The axis along which an arrow lies; none when it points nowhere or along both. */
export function arrowAxis({ right, left, up, down }: ArrowDirections): 'x' | 'y' | '' {
  const isHorizontal = right || left;
  return isHorizontal === (up || down) ? '' : isHorizontal ? 'x' : 'y';
}

/** The size of an arrow around its label, and how far the label lies from its middle. */
export function blockArrowSize(
  directions: ArrowDirections,
  labelWidth: number,
  labelHeight: number,
): { readonly w: number; readonly h: number; readonly dx: number; readonly dy: number } {
  const { right, left, up, down } = directions;
  /** How many heads there are on an axis, and to which side they push the label. */
  const heads = (first: boolean, last: boolean) => Number(first) + Number(last);
  const push = (first: boolean, last: boolean) => (Number(first) - Number(last)) / 2;
  const axis = arrowAxis(directions);
  if (axis === 'x') {
    const h = Math.max(labelHeight + 8, 14) + 2 * wingDepth;
    const head = Math.min(h / 2, longestHead);
    const w = Math.max(labelWidth + 12, 16) + head * heads(left, right);
    return { w, h, dx: head * push(left, right), dy: 0 };
  }
  if (axis === 'y') {
    const w = Math.max(labelWidth + 16, 14) + 2 * wingDepth;
    const head = Math.min(w / 2, longestHead);
    const h = Math.max(labelHeight + 8, 16) + head * heads(up, down);
    return { w, h, dx: 0, dy: head * push(up, down) };
  }
  return {
    w: Math.max(labelWidth + 16, 24) + notchDepth * heads(left, right),
    h: Math.max(labelHeight + 8, 24) + notchDepth * heads(up, down),
    dx: notchDepth * push(left, right),
    dy: notchDepth * push(up, down),
  };
}

type Corner = readonly [x: number, y: number];

/** The arrow around (0, 0). */
export function blockArrowPolygon(
  directions: ArrowDirections,
  w: number,
  h: number,
  attrs: string,
): string {
  const axis = arrowAxis(directions);
  const { right, left, up, down } = directions;
  const corners =
    axis === 'x'
      ? shaftCorners(w / 2, h / 2, left, right)
      : axis === 'y'
        ? shaftCorners(h / 2, w / 2, up, down).map(([along, across]): Corner => [-across, along])
        : notchedCorners(w / 2, h / 2, directions);
  const points = corners.map(([x, y]) => `${svgNum(x)},${svgNum(y)}`).join(' ');
  return `<polygon points="${points}" stroke-linejoin="round"${attrs}/>`;
}

/** A shaft with a head at one end or both, as if it lay along the x axis. */
function shaftCorners(
  halfLength: number,
  halfHeight: number,
  atStart: boolean,
  atEnd: boolean,
): readonly Corner[] {
  const head = Math.min(halfHeight, longestHead);
  const shaft = halfHeight - wingDepth;
  const start = atStart ? head - halfLength : -halfLength;
  const end = atEnd ? halfLength - head : halfLength;
  const endHead: readonly Corner[] = [
    [end, -halfHeight],
    [halfLength, 0],
    [end, halfHeight],
  ];
  const startHead: readonly Corner[] = [
    [start, halfHeight],
    [-halfLength, 0],
    [start, -halfHeight],
  ];
  return [
    [start, -shaft],
    [end, -shaft],
    ...(atEnd ? endHead : []),
    [end, shaft],
    [start, shaft],
    ...(atStart ? startHead : []),
  ];
}

/** A box with a small head on every side to which the arrow points. */
function notchedCorners(
  halfWidth: number,
  halfHeight: number,
  { right, left, up, down }: ArrowDirections,
): readonly Corner[] {
  const l = left ? notchDepth - halfWidth : -halfWidth;
  const r = right ? halfWidth - notchDepth : halfWidth;
  const t = up ? notchDepth - halfHeight : -halfHeight;
  const b = down ? halfHeight - notchDepth : halfHeight;
  const x = (l + r) / 2;
  const y = (t + b) / 2;
  const nx = Math.min(widestNotch, (r - l) / 2);
  const ny = Math.min(widestNotch, (b - t) / 2);
  const head = (isThere: boolean, ...corners: readonly Corner[]) => (isThere ? corners : []);
  return [
    [l, t],
    ...head(up, [x - nx, t], [x, -halfHeight], [x + nx, t]),
    [r, t],
    ...head(right, [r, y - ny], [halfWidth, y], [r, y + ny]),
    [r, b],
    ...head(down, [x + nx, b], [x, halfHeight], [x - nx, b]),
    [l, b],
    ...head(left, [l, y + ny], [-halfWidth, y], [l, y - ny]),
  ];
}
