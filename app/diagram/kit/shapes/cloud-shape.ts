import { path } from '../drawing/svg-path';
import { around, insetByCorners, shapePath, type Corner } from './shape-geometry';
import type { ShapeEntry } from './shape-types';

/** A piece of an ellipse, clockwise and no longer than half of it. */
interface Arc {
  readonly from: Corner;
  readonly to: Corner;
  readonly rx: number;
  readonly ry: number;
}

/** The puffs of a cloud from its lower left to its lower right; below it is flat. */
function puffs(w: number, h: number): readonly Arc[] {
  const [a, b] = [w / 2, h / 2];
  const end = 0.55 * b;
  const left: Corner = [0.6 * end - a, -0.1 * b];
  const top: Corner = [-0.1 * a, -0.72 * b];
  const right: Corner = [0.62 * a, -0.42 * b];
  return [
    { from: [end - a, b], to: left, rx: end, ry: end },
    { from: left, to: top, rx: 0.42 * a, ry: 0.7 * b },
    { from: top, to: right, rx: 0.4 * a, ry: 0.62 * b },
    { from: right, to: [a - end, b], rx: 1.05 * end, ry: 1.05 * end },
  ];
}

const arcSteps = 24;

/** Points along an arc as it is drawn: radii that are too small for its ends grow until they reach. */
function pointsAlong({ from, to, rx, ry }: Arc): readonly Corner[] {
  // Seen as a circle of radius 1, half the way between the ends.
  const [dx, dy] = [(to[0] - from[0]) / 2 / rx, (to[1] - from[1]) / 2 / ry];
  const half = Math.hypot(dx, dy);
  const radius = Math.max(1, half);
  const toCentre = Math.sqrt(radius * radius - half * half) / half;
  const [ux, uy] = [dx - dy * toCentre, dy + dx * toCentre];
  const start = Math.atan2(-uy, -ux);
  const sweep = 2 * Math.asin(half / radius);
  return Array.from({ length: arcSteps + 1 }, (_, step) => {
    const angle = start + (sweep * step) / arcSteps;
    return [
      from[0] + rx * (ux + radius * Math.cos(angle)),
      from[1] + ry * (uy + radius * Math.sin(angle)),
    ];
  });
}

export const cloudShape: ShapeEntry = {
  size: around(68, 48),
  inset: insetByCorners((w, h) => puffs(w, h).flatMap(pointsAlong)),
  draw(w, h, fill) {
    const arcs = puffs(w, h);
    const [x, y] = arcs[0]?.from ?? [0, 0];
    const lines = arcs.map(({ to, rx, ry }) => path`A${rx},${ry} 0 0 1 ${to[0]},${to[1]}`);
    return shapePath(path`M${x},${y}` + lines.join('') + 'Z', fill);
  },
};
