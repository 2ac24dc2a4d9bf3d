import { drawBox } from '../drawing/box-drawing';
import {
  circle,
  circularInset,
  circularSpan,
  cornered,
  fixedSize,
  strokes,
} from './shape-geometry';
import type { ShapeEntry, ShapeFamily } from './shape-types';
import { path } from '../drawing/svg-path';

const ink = ' fill="var(--_l)"';

const disc = (diameter: number, draw: ShapeEntry['draw']): ShapeEntry => ({
  size: fixedSize(diameter, diameter),
  span: circularSpan,
  inset: circularInset,
  draw,
});

const marks: ShapeFamily = {
  'sm-circ': disc(14, (w, _h, fill) => circle(w / 2, fill)),
  'f-circ': disc(14, (w, _h, _fill, line) => circle(w / 2, ink + line)),
  'fr-circ': disc(18, (w, _h, fill, line) => circle(w / 2, fill) + circle(w / 2 - 4, ink + line)),
  fork: {
    size: fixedSize(72, 8),
    span: (w, h, vertical) => (vertical ? h : w) - 8,
    draw: (w, h, _fill, line) => drawBox(-w / 2, -h / 2, w, h, ` rx="2"${ink}${line}`),
  },
  hourglass: {
    size: fixedSize(32, 40),
    ...cornered((w, h) => [
      [-w / 2, -h / 2],
      [w / 2, -h / 2],
      [-w / 2, h / 2],
      [w / 2, h / 2],
    ]),
  },
  'cross-circ': disc(44, (w, _h, fill, line) => {
    const reach = (w / 2) * Math.SQRT1_2;
    const cross =
      path`M${-reach},${-reach}L${reach},${reach}` + path`M${-reach},${reach}L${reach},${-reach}`;
    return circle(w / 2, fill) + strokes(cross, line);
  }),
  bolt: {
    size: fixedSize(36, 56),
    ...cornered((w, h) => [
      [0.15 * w, -h / 2],
      [-w / 2, 0.08 * h],
      [-0.05 * w, 0.08 * h],
      [-0.15 * w, h / 2],
      [w / 2, -0.08 * h],
      [0.05 * w, -0.08 * h],
    ]),
  },
};

/** Marks of a fixed size, which carry no label. */
export const markShapes: ShapeFamily = Object.fromEntries(
  Object.entries(marks).map(([key, entry]) => [key, { ...entry, noLabel: true }]),
);
