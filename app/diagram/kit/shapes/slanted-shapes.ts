import { svgNum } from '../../engine/svg-text';
import { drawBox } from '../drawing/box-drawing';
import { isUpright } from '../../layout/sides';
import { cornered, ellipticInset, shapePath, strokes, withEnds } from './shape-geometry';
import type { ShapeEntry, ShapeFamily } from './shape-types';
import { path } from '../drawing/svg-path';

/** Edges meet the slanted sides in the middle; the others are shorter by the `cut` at both ends. */
const slantSpan =
  (cutShare: number): NonNullable<ShapeEntry['span']> =>
  (w, h, vertical) =>
    vertical ? 0 : w - 2 * cutShare * h - 24;

/** Four corners; each pair says how far a side's top and bottom corner are cut in. */
const slanted = (
  left: readonly [number, number],
  right: readonly [number, number],
): ShapeEntry => ({
  size: withEnds(36, 0.5),
  span: slantSpan(0.25),
  ...cornered((w, h) => [
    [left[0] * h - w / 2, -h / 2],
    [w / 2 - right[0] * h, -h / 2],
    [w / 2 - right[1] * h, h / 2],
    [left[1] * h - w / 2, h / 2],
  ]),
});

const cut = 0.25;

/** The horizontal radius of the caps of a lying cylinder. */
const capWidth = (h: number) => Math.min(12, h / 4);

/** Shapes with slanted, cut or curved ends. */
export const slantedShapes: ShapeFamily = {
  'lean-r': slanted([cut, 0], [0, cut]),
  'lean-l': slanted([0, cut], [cut, 0]),
  'trap-b': slanted([cut, 0], [cut, 0]),
  'trap-t': slanted([0, cut], [0, cut]),
  stadium: {
    size: withEnds(28, 0.5),
    span: (w, h, vertical) => (vertical ? 0.6 * h : w - h),
    inset: (_w, h, side, offset) => (isUpright(side) ? ellipticInset(offset, h / 2, h / 2) : 0),
    draw: (w, h, fill) => drawBox(-w / 2, -h / 2, w, h, ` rx="${svgNum(h / 2)}"${fill}`),
  },
  hex: {
    size: withEnds(36, 0.5),
    span: (w, h, vertical) => (vertical ? 0.5 * h : w - h / 2 - 12),
    ...cornered((w, h) => [
      [h / 4 - w / 2, -h / 2],
      [w / 2 - h / 4, -h / 2],
      [w / 2, 0],
      [w / 2 - h / 4, h / 2],
      [h / 4 - w / 2, h / 2],
      [-w / 2, 0],
    ]),
  },
  odd: {
    size: withEnds(36, 0.25),
    span: slantSpan(0),
    ...cornered((w, h) => [
      [-w / 2, -h / 2],
      [w / 2, -h / 2],
      [w / 2, h / 2],
      [-w / 2, h / 2],
      [h / 4 - w / 2, 0],
    ]),
  },
  delay: {
    size: withEnds(36, 0.25),
    draw: (w, h, fill) =>
      shapePath(
        path`M${-w / 2},${-h / 2}H${w / 2 - h / 2}A${h / 2},${h / 2} 0 0 1 ${w / 2 - h / 2},${h / 2}H${-w / 2}Z`,
        fill,
      ),
  },
  'h-cyl': {
    size(labelW, labelH) {
      const { w, h, dy } = withEnds(36, 0)(labelW, labelH);
      return { w: w + 2 * capWidth(h), h, dy };
    },
    draw(w, h, fill, line) {
      const cap = capWidth(h);
      const [left, right] = [cap - w / 2, w / 2 - cap];
      const body =
        path`M${left},${-h / 2}H${right}A${cap},${h / 2} 0 0 1 ${right},${h / 2}` +
        path`H${left}A${cap},${h / 2} 0 0 1 ${left},${-h / 2}Z`;
      const front = path`M${right},${-h / 2}A${cap},${h / 2} 0 0 0 ${right},${h / 2}`;
      return shapePath(body, fill) + strokes(front, line);
    },
  },
  'curv-trap': {
    size: withEnds(36, 0.6),
    draw(w, h, fill) {
      const end = 0.3 * h;
      const [left, right] = [end - w / 2, w / 2 - end];
      const arc = path`A${end},${h / 2} 0 0 1 ${right},${h / 2}`;
      return shapePath(path`M${left},${-h / 2}H${right}` + arc + path`H${left}L${-w / 2},0Z`, fill);
    },
  },
  'bow-rect': {
    size: withEnds(36, 0.4),
    inset: (_w, h, side) => (side === 'right' ? 0.2 * h : 0),
    draw(w, h, fill) {
      const bow = 0.2 * h;
      const left = bow - w / 2;
      const outline =
        path`M${left},${-h / 2}H${w / 2}A${bow},${h / 2} 0 0 0 ${w / 2},${h / 2}` +
        path`H${left}A${bow},${h / 2} 0 0 1 ${left},${-h / 2}Z`;
      return shapePath(outline, fill);
    },
  },
};
