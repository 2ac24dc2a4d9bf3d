import { svgNum } from '../engine/svg-text';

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
