import { path } from '../../kit/drawing/svg-path';
import type { MarkedPath } from '../../layout/records';
import type { Point } from '../../layout/route-points';
import type { GridCell } from './cells';

/** The circle on which an edge from a block to itself leaves and comes back. */
interface LoopCircle extends Point {
  readonly r: number;
  /** The angles of its ends, clockwise from the right. */
  readonly start: number;
  readonly end: number;
}

const firstRadius = 10;
const radiusStep = 5;

/** The `k`th loop of a block, counted from 1, at its upper right. */
export function loopCircle({ drawn, shape }: GridCell, k: number): LoopCircle {
  const { x, y, w, h } = drawn;
  const r = Math.max(1, Math.min(firstRadius + radiusStep * (k - 1), w / 2, h / 2));
  if (shape === 'circle' || shape === 'dbl-circ') {
    const radius = w / 2;
    const centre = { x: x + radius * Math.SQRT1_2, y: y - radius * Math.SQRT1_2 };
    const half = 2 * Math.asin(Math.min(1, r / (2 * radius)));
    const angleAt = (turn: number) =>
      Math.atan2(y - radius * Math.sin(turn) - centre.y, x + radius * Math.cos(turn) - centre.x);
    return { ...centre, r, start: angleAt(Math.PI / 4 + half), end: angleAt(Math.PI / 4 - half) };
  }
  if (shape === 'diam') {
    const slope = Math.atan2(h, w);
    return { x: x + w / 4, y: y - h / 4, r, start: slope + Math.PI, end: slope };
  }
  return { x: x + w / 2, y: y - h / 2, r, start: Math.PI, end: Math.PI / 2 };
}

/** The arc outside the block, which stops short of its markers. */
export function loopEdgePath(
  { x, y, r, start, end }: LoopCircle,
  startInset: number,
  endInset: number,
): MarkedPath {
  const at = (angle: number) => ({ x: x + r * Math.cos(angle), y: y + r * Math.sin(angle) });
  const first = start + startInset / r;
  const last = end - endInset / r;
  const turn = 2 * Math.PI;
  const sweep = (((last - first) % turn) + turn) % turn || turn;
  const [from, to] = [at(first), at(last)];
  const startTip = at(start);
  const endTip = at(end);
  const startWay = wayBetween(from, startTip, { x: Math.sin(start), y: -Math.cos(start) });
  const endWay = wayBetween(to, endTip, { x: -Math.sin(end), y: Math.cos(end) });
  const isLarge = sweep > Math.PI ? 1 : 0;
  return {
    d: path`M${from.x},${from.y}A${r},${r} 0 ${isLarge} 1 ${to.x},${to.y}`,
    sx: startTip.x,
    sy: startTip.y,
    sdx: startWay.x,
    sdy: startWay.y,
    ex: endTip.x,
    ey: endTip.y,
    edx: endWay.x,
    edy: endWay.y,
  };
}

function wayBetween(from: Point, to: Point, otherwise: Point): Point {
  const length = Math.hypot(to.x - from.x, to.y - from.y);
  return length > 0 ? { x: (to.x - from.x) / length, y: (to.y - from.y) / length } : otherwise;
}
