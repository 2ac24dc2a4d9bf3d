import { svgNum } from '../../engine/svg-text';
import { isUpright, outwardOf } from '../../layout/sides';
import { drawBox } from '../drawing/box-drawing';
import type { ShapeEntry, ShapeSize } from './shape-types';
import { withRoundedCorners } from '../drawing/style-attributes';

/** The room between a label and the outline around it. */
export const shapePadX = 18;
export const shapePadY = 12;

const sideMargin = 12;
const leastBoxWidth = 48;

export const paddedHeight = (labelH: number): number => labelH + 2 * shapePadY;

/** Larger than its label by that much, and never narrower than `minW`. */
export const around =
  (extraW: number, extraH = 2 * shapePadY, dy = 0, minW = 0): ShapeEntry['size'] =>
  (labelW, labelH): ShapeSize => ({ w: Math.max(labelW + extraW, minW), h: labelH + extraH, dy });

export const boxSize = around(2 * shapePadX, 2 * shapePadY, 0, leastBoxWidth);

/** Wider than its label by its padding and a share of its own height. */
export const withEnds =
  (extraW: number, share: number): ShapeEntry['size'] =>
  (labelW, labelH) => {
    const h = paddedHeight(labelH);
    return { w: labelW + extraW + h * share, h, dy: 0 };
  };

export const fixedSize =
  (w: number, h: number): ShapeEntry['size'] =>
  () => ({ w, h, dy: 0 });

type Span = NonNullable<ShapeEntry['span']>;
type Inset = NonNullable<ShapeEntry['inset']>;

export const sideSpan: Span = (w, h, vertical) => (vertical ? h : w) - 2 * sideMargin;

export const circularSpan: Span = (w, h, vertical) => (vertical ? h : w) * 0.6;

/** How far an ellipse has come away from its box, `offset` from the middle of a side that is twice `half` long. */
export function ellipticInset(offset: number, half: number, depth: number): number {
  const share = Math.min(1, Math.abs(offset) / half);
  return depth * (1 - Math.sqrt(1 - share * share));
}

export const circularInset: Inset = (w, h, side, offset) =>
  isUpright(side) ? ellipticInset(offset, h / 2, w / 2) : ellipticInset(offset, w / 2, h / 2);

/** How far a closed line of straight pieces lies inside its box: what an edge from outside meets first. */
export const insetByCorners =
  (cornersOf: (w: number, h: number) => readonly Corner[]): Inset =>
  (w, h, side, offset) => {
    const [along, across, half] = isUpright(side)
      ? ([1, 0, w / 2] as const)
      : ([0, 1, h / 2] as const);
    const corners = cornersOf(w, h);
    let inset = Infinity;
    let from = corners.at(-1);
    for (const to of corners) {
      if (from && from[along] !== to[along]) {
        const share = (offset - from[along]) / (to[along] - from[along]);
        const met = from[across] + share * (to[across] - from[across]);
        if (share >= 0 && share <= 1) inset = Math.min(inset, half - outwardOf(side) * met);
      }
      from = to;
    }
    return inset === Infinity ? 0 : inset;
  };

/** A shape with straight sides. */
export const cornered = (
  cornersOf: (w: number, h: number) => readonly Corner[],
): Pick<ShapeEntry, 'inset' | 'draw'> => ({
  inset: insetByCorners(cornersOf),
  draw: (w, h, fill) => polygon(cornersOf(w, h), fill),
});

/** A rectangle with the corner radius of the theme. */
export const radiusRect = (w: number, h: number, fillAttrs: string, left = -w / 2, top = -h / 2) =>
  drawBox(left, top, w, h, withRoundedCorners(fillAttrs));

export const shapePath = (d: string, attrs: string): string => `<path d="${d}"${attrs}/>`;

export const strokes = (d: string, lineAttrs: string): string =>
  shapePath(d, ` fill="none"${lineAttrs}`);

export type Corner = readonly [x: number, y: number];

const polygon = (points: readonly Corner[], fillAttrs: string): string => {
  const list = points.map(([x, y]) => `${svgNum(x)},${svgNum(y)}`).join(' ');
  return `<polygon points="${list}"${fillAttrs}/>`;
};

export function circle(r: number, attrs: string, cx = 0, cy = 0): string {
  const place = cx === 0 && cy === 0 ? '' : ` cx="${svgNum(cx)}" cy="${svgNum(cy)}"`;
  return `<circle${place} r="${svgNum(r)}"${attrs}/>`;
}
