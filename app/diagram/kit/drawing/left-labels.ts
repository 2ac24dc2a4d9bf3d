import { escapeXml, svgNum } from '../../engine/svg-text';
import type { IconHook } from '../../engine/type-module';
import {
  addFontAttrs,
  baselineShift,
  commonLabelStyle,
  drawLabel,
  fontAttrs,
} from './label-drawing';
import { labelLine, lineMidY } from './label-lines';
import { isText, type LabelLayout, type LabelRun } from './label-types';

/** Draws a label from its left top corner on. */
export function drawLeftLabel(
  layout: LabelLayout,
  x: number,
  y: number,
  attrs: string,
  icons?: IconHook,
): string {
  const { lines, widths, size } = layout;
  const common = commonLabelStyle(layout);
  const textAttrs = addFontAttrs(attrs, common);
  const drawRun = (run: LabelRun) => {
    const own = fontAttrs(run.style & ~common);
    const text = escapeXml(run.text);
    return own && text ? `<tspan${own}>${text}</tspan>` : text;
  };

  return lines
    .map((line, index) => {
      const middle = y + lineMidY(layout, index);
      if (!line.every(isText)) {
        return drawLabel(
          labelLine(layout, index),
          x + (widths[index] ?? 0) / 2,
          middle,
          attrs,
          icons,
        );
      }
      const text = line.map(drawRun).join('');
      if (!text) return '';
      const place = ` x="${svgNum(x)}" y="${svgNum(middle + size * baselineShift)}"`;
      return `<text${textAttrs}${place} text-anchor="start" xml:space="preserve">${text}</text>`;
    })
    .join('');
}
