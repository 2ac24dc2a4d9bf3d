import { svgNum } from '../../engine/svg-text';
import type { Box } from '../../layout/records';
import { declaresFill, withRoundedCorners } from './style-attributes';

/** The place and size of a rectangle as attributes. */
export const boxAttrs = (left: number, top: number, width: number, height: number): string =>
  ` x="${svgNum(left)}" y="${svgNum(top)}" width="${svgNum(width)}" height="${svgNum(height)}"`;

export const drawBox = (
  left: number,
  top: number,
  width: number,
  height: number,
  attrs: string,
): string => `<rect${boxAttrs(left, top, width, height)}${attrs}/>`;

/** How nodes are painted, with the author's style over it. */
export const nodePaint = (shapeStyle = ''): string =>
  ` fill="var(--_s)" stroke="var(--_b)"${shapeStyle}`;

/**
 * How groups are painted: they let what is under them through, unless the author sets a fill. On a fill of the author's
 * around them they are a breath of the ink that reads there.
 */
export function groupPaint(shapeStyle = '', inkAround?: string): string {
  const ground = inkAround ?? 'var(--_a)';
  const opacity = inkAround === undefined ? 0.5 : inkWash;
  const share = declaresFill(shapeStyle) ? '' : ` fill-opacity="${opacity}"`;
  return ` fill="${ground}"${share} stroke="var(--_b)"${shapeStyle}`;
}

/** How much of a fill such a group covers. */
export const inkWash = 0.08;

/** The box of a group. */
export const drawGroupBox = (
  { x, y, w, h }: Readonly<Box>,
  shapeStyle = '',
  inkAround?: string,
): string =>
  drawBox(x - w / 2, y - h / 2, w, h, withRoundedCorners(groupPaint(shapeStyle, inkAround)));
