import { svgNum } from '../../engine/svg-text';
import { isUpright } from '../../layout/sides';
import { cloudShape } from './cloud-shape';
import {
  around,
  circle,
  circularInset,
  circularSpan,
  cornered,
  ellipticInset,
  paddedHeight,
  shapePath,
  strokes,
} from './shape-geometry';
import type { ShapeEntry, ShapeFamily } from './shape-types';
import { path } from '../drawing/svg-path';

const round = { span: circularSpan, inset: circularInset };

const circleSize =
  (extra: number, least: number): ShapeEntry['size'] =>
  (labelW, labelH) => {
    const diameter = Math.max(Math.hypot(labelW, labelH) + extra, least);
    return { w: diameter, h: diameter, dy: 0 };
  };

/** How high the caps of a standing cylinder are at their middle. */
const capHeight = (w: number) => Math.min(12, Math.max(6, w / 14));

/** A standing cylinder; `ring` is how far below its cap another line runs. */
const cylinder = (ring?: number): ShapeEntry => ({
  size(labelW, labelH) {
    const w = Math.max(labelW + 36, 56);
    const cap = capHeight(w);
    const extra = ring ?? 0;
    return { w, h: paddedHeight(labelH) + 2 * cap + extra, dy: (cap + extra) / 2 };
  },
  span: (w, h, vertical) => (vertical ? h - 36 - (ring ?? 0) : 0.6 * w),
  inset: (w, _h, side, offset) =>
    isUpright(side) ? 0 : ellipticInset(offset, w / 2, capHeight(w)),
  draw(w, h, fill, line) {
    const cap = capHeight(w);
    const top = cap - h / 2;
    const front = (y: number) => path`M${-w / 2},${y}A${w / 2},${cap} 0 0 0 ${w / 2},${y}`;
    const body =
      path`M${-w / 2},${top}A${w / 2},${cap} 0 0 1 ${w / 2},${top}` +
      path`V${-top}A${w / 2},${cap} 0 0 1 ${-w / 2},${-top}Z`;
    const rim = front(top) + (ring === undefined ? '' : front(top + ring));
    return shapePath(body, fill) + strokes(rim, line);
  },
});

/** Circles, ellipses, cylinders and what comes near them. */
export const roundShapes: ShapeFamily = {
  circle: { ...round, size: circleSize(16, 44), draw: (w, _h, fill) => circle(w / 2, fill) },
  'dbl-circ': {
    ...round,
    size: circleSize(26, 54),
    draw: (w, _h, fill, line) => circle(w / 2, fill) + circle(w / 2 - 5, ` fill="none"${line}`),
  },
  ellipse: {
    ...round,
    size: (labelW, labelH) => ({ w: 1.3 * labelW + 36, h: 1.2 * labelH + 24, dy: 0 }),
    draw: (w, h, fill) => `<ellipse rx="${svgNum(w / 2)}" ry="${svgNum(h / 2)}"${fill}/>`,
  },
  diam: {
    size(labelW, labelH) {
      const [w, h] = [labelW + 16, labelH + 8];
      return { w: w + 1.6 * h, h: w / 1.6 + h, dy: 0 };
    },
    span: circularSpan,
    ...cornered((w, h) => [
      [0, -h / 2],
      [w / 2, 0],
      [0, h / 2],
      [-w / 2, 0],
    ]),
  },
  cyl: cylinder(),
  'lin-cyl': cylinder(8),
  bucket: {
    size: around(56, 34, 3),
    inset: (_w, h, side) => (isUpright(side) ? h / 12 : 0),
    draw(w, h, fill, line) {
      const rim = 5 - h / 2;
      const foot = w / 2 - h / 6;
      const body =
        path`M${-w / 2},${rim}A${w / 2},5 0 0 1 ${w / 2},${rim}` +
        path`L${foot},${-rim}A${foot},5 0 0 1 ${-foot},${-rim}Z`;
      const front = path`M${-w / 2},${rim}A${w / 2},5 0 0 0 ${w / 2},${rim}`;
      return shapePath(body, fill) + strokes(front, line);
    },
  },
  bang: {
    size: around(64, 48),
    ...cornered((w, h) =>
      Array.from({ length: 28 }, (_, index) => {
        const angle = (Math.PI * index) / 14 - Math.PI / 2;
        const reach = index % 2 === 0 ? 0.5 : 0.41;
        return [Math.cos(angle) * w * reach, Math.sin(angle) * h * reach];
      }),
    ),
  },
  cloud: cloudShape,
};
