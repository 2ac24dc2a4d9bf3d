import { escapeXml, svgNum } from '../../engine/svg-text';
import { baselineShift } from './label-drawing';

/** One line of plain text with its middle at the height `y`. `attrs` tell, with a blank before each, where it begins and its paint. */
export const drawTextLine = (
  text: string,
  x: number,
  y: number,
  size: number,
  attrs = '',
): string =>
  `<text${attrs} x="${svgNum(x)}" y="${svgNum(y + size * baselineShift)}">${escapeXml(text)}</text>`;
