import { isUpright } from '../../layout/sides';
import { around, cornered, shapePath, strokes } from './shape-geometry';
import type { ShapeEntry, ShapeFamily } from './shape-types';
import { path } from '../drawing/svg-path';

/** A sheet of paper whose lower edge is a wave. */
function sheet(w: number, h: number, fill: string): string {
  const wave = h / 2 - 10;
  const outline =
    path`M${-w / 2},${-h / 2}H${w / 2}V${wave}Q${w / 4},${wave - 12} 0,${wave}` +
    path`T${-w / 2},${wave}Z`;
  return shapePath(outline, fill);
}

const sheetInset: ShapeEntry['inset'] = (w, _h, side, offset) => {
  const share = offset / (w / 2);
  return side === 'bottom' ? 10 + 24 * share * (1 - Math.abs(share)) : 0;
};

const document = (
  size: ShapeEntry['size'],
  mark?: (w: number, h: number) => string,
): ShapeEntry => ({
  size,
  inset: sheetInset,
  draw: (w, h, fill, line) => sheet(w, h, fill) + (mark ? strokes(mark(w, h), line) : ''),
});

/** The label of a triangle stands where it is wide enough. */
const triangle = (pointsUp: boolean): ShapeEntry => ({
  size(labelW, labelH) {
    const w = Math.max(1.6 * labelW + 40, 80);
    const h = (labelH + 10) / (1 - (labelW + 8) / w);
    const shift = h / 2 - 10 - labelH / 2;
    return { w, h, dy: pointsUp ? shift : -shift };
  },
  ...cornered((w, h) => {
    const base = pointsUp ? h / 2 : -h / 2;
    return [
      [0, -base],
      [w / 2, base],
      [-w / 2, base],
    ];
  }),
});

/** Paper in all its forms, and triangles. */
export const sheetShapes: ShapeFamily = {
  doc: document(around(36, 34, -5)),
  'tag-doc': document(
    around(36, 34, -5),
    (w, h) => path`M${w / 2 - 12},${h / 2 - 14}L${w / 2},${h / 2 - 26}`,
  ),
  'lin-doc': document(around(44, 34, -5), (w, h) => path`M${8 - w / 2},${-h / 2}V${h / 2 - 6}`),
  docs: {
    size: around(44, 42, -1),
    // The foremost sheet ends last, further left.
    inset: (w, h, side, offset) => sheetInset(w - 8, h - 8, side, offset + 4),
    draw: (w, h, fill) =>
      ['4,-4', '0,0', '-4,4']
        .map((place) => `<g transform="translate(${place})">${sheet(w - 8, h - 8, fill)}</g>`)
        .join(''),
  },
  flag: {
    size: around(36, 40),
    inset: (_w, _h, side) => (isUpright(side) ? 0 : 8),
    draw(w, h, fill) {
      const edge = h / 2 - 8;
      const outline =
        path`M${-w / 2},${-edge}Q${-w / 4},${-edge - 10} 0,${-edge}T${w / 2},${-edge}` +
        path`V${edge}Q${w / 4},${edge + 10} 0,${edge}T${-w / 2},${edge}Z`;
      return shapePath(outline, fill);
    },
  },
  'sl-rect': {
    size: around(36, 34, 5),
    ...cornered((w, h) => [
      [-w / 2, 10 - h / 2],
      [w / 2, -h / 2],
      [w / 2, h / 2],
      [-w / 2, h / 2],
    ]),
  },
  tri: triangle(true),
  'flip-tri': triangle(false),
};
