import { svgNum } from '../../engine/svg-text';
import { path } from '../../kit/drawing/svg-path';
import type { Point } from '../../layout/route-points';
import { seededRandom } from '../../layout/seeded-random';
import type { DomainName } from './model';

const segments = 4;
const corner = 8;

/** A piece of a curve: two controls and its end. */
type Piece = readonly [first: Point, second: Point, end: Point];

interface Curve {
  readonly start: Point;
  readonly pieces: readonly Piece[];
}

interface Wobble {
  readonly seed: number;
  readonly amplitude: number;
  readonly isUpright: boolean;
  /** Which end lies exactly on the line. */
  readonly pinned: 'start' | 'end';
}

/** A line as a hand draws it, from `start` to `end` along `cross`. */
export function wobblyLine(start: number, end: number, cross: number, wobble: Wobble): Curve {
  const { seed, amplitude, isUpright, pinned } = wobble;
  const [pointStep, controlStep, controlShift] = isUpright ? [17, 31, 7] : [23, 37, 11];
  const noise = (at: number) => seededRandom(seed + at)();
  const pinnedAt = pinned === 'start' ? 0 : segments;
  const mainAt = (count: number) => start + (count * (end - start)) / segments;
  const offsetAt = (count: number) =>
    count === pinnedAt ? cross : cross + (2 * noise(count * pointStep) - 1) * amplitude;
  const place = (across: number, main: number): Point =>
    isUpright ? { x: across, y: main } : { x: main, y: across };
  return {
    start: place(offsetAt(0), start),
    pieces: Array.from({ length: segments }, (_, count): Piece => {
      const middle = (mainAt(count) + mainAt(count + 1)) / 2;
      const way = count % 2 === 0 ? 1 : -1;
      const bend = 1.5 * amplitude * way * noise(count * controlStep + controlShift);
      return [
        place(offsetAt(count) + bend, middle),
        place(offsetAt(count + 1) - bend, middle),
        place(offsetAt(count + 1), mainAt(count + 1)),
      ];
    }),
  };
}

/** The edge over which order falls into chaos: a zigzag from the middle down. */
export function cliff({ x, y }: Point, bottom: number, width: number): Curve {
  const step = width * 0.03;
  const depth = bottom - y;
  const at = (aside: number, down: number): Point => ({ x: x + aside * step, y: y + down * depth });
  return {
    start: { x, y },
    pieces: [
      [at(1, 0.2), at(-1.5, 0.55), at(0.5, 0.75)],
      [at(-1, 0.85), at(0.3, 0.95), at(0, 1)],
    ],
  };
}

const lastPoint = ({ start, pieces }: Curve) => pieces.at(-1)?.[2] ?? start;

function reversed(curve: Curve): Curve {
  const points = [curve.start, ...curve.pieces.map(([, , end]) => end)];
  return {
    start: lastPoint(curve),
    pieces: curve.pieces
      .map(([first, second], index): Piece => [second, first, points[index] ?? curve.start])
      .toReversed(),
  };
}

const along = ({ pieces }: Curve) =>
  pieces
    .map(
      ([first, second, end]) =>
        path`C${first.x},${first.y} ${second.x},${second.y} ${end.x},${end.y}`,
    )
    .join('');

export const drawCurve = (curve: Curve): string =>
  `M${svgNum(curve.start.x)},${svgNum(curve.start.y)}${along(curve)}`;

export interface Borders {
  readonly upper: Curve;
  readonly left: Curve;
  readonly right: Curve;
  readonly cliff: Curve;
}

/** The outlines of the four outer domains in a frame of that size, whose corners are round. */
export function regionPaths(
  { upper, left, right, cliff: lower }: Borders,
  width: number,
  height: number,
): ReadonlyMap<DomainName, string> {
  const to = ({ x, y }: Point) => path`L${x},${y}`;
  const from = ({ x, y }: Point) => path`M${x},${y}`;
  const back = (curve: Curve) => along(reversed(curve));
  const [inX, inY] = [width - corner, height - corner];
  return new Map([
    [
      'complex',
      path`M0,${corner}Q0,0 ${corner},0` + to(upper.start) + along(upper) + back(left) + 'Z',
    ],
    [
      'complicated',
      from(upper.start) +
        path`H${inX}Q${width},0 ${width},${corner}` +
        to(lastPoint(right)) +
        back(right) +
        back(upper) +
        'Z',
    ],
    [
      'chaotic',
      from(left.start) + along(left) + along(lower) + path`H${corner}Q0,${height} 0,${inY}` + 'Z',
    ],
    [
      'clear',
      from(right.start) +
        along(right) +
        path`V${inY}Q${width},${height} ${inX},${height}` +
        to(lastPoint(lower)) +
        back(lower) +
        'Z',
    ],
  ]);
}
