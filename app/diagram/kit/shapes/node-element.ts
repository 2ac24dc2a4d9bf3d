import { escapeSourceText, svgNum } from '../../engine/svg-text';
import { cssClassSuffix } from '../drawing/style-attributes';

/** The author's classes of a node or group as an attribute's end; the "default" in front, which all have, is left out. */
export const authorClasses = (cssClasses: string): string =>
  cssClassSuffix(cssClasses.replace(/^default ?/, ''));

/** A node whose content is drawn around (0, 0), in its place. */
export const nodeElement = (
  classes: string,
  id: string,
  x: number,
  y: number,
  content: string,
): string =>
  `<g class="dravik-node ${classes}" data-id="${escapeSourceText(id)}"` +
  ` transform="translate(${svgNum(x)},${svgNum(y)})">${content}</g>`;

/** A group, whose content is drawn in the drawing's own coordinates. */
export const groupElement = (classSuffix: string, id: string, content: string): string =>
  `<g class="dravik-cluster${classSuffix}" data-id="${escapeSourceText(id)}">${content}</g>`;
