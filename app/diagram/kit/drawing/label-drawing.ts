import { escapeXml, svgNum } from '../../engine/svg-text';
import { StyleBits } from '../../engine/text-style';
import type { IconHook, MathDrawing } from '../../engine/type-module';
import { boxAttrs } from './box-drawing';
import { iconSvg } from './icon-drawing';
import { isText, type LabelLayout, type LabelRun } from './label-types';

const bold = ' font-weight="var(--_w)"';
const italic = ' font-style="italic"';
const monospace = ' font-family="var(--_fm)"';

/** How far below the middle of a line its baseline lies, as a share of the font size. */
export const baselineShift = 0.35;
const iconScale = 1.1;

/** The font attributes of a run, each with a blank before it. */
export function fontAttrs(style: StyleBits): string {
  let attrs = '';
  if (style & StyleBits.bold) attrs += bold;
  if (style & StyleBits.italic) attrs += italic;
  if (style & StyleBits.monospace) attrs += monospace;
  if (style & StyleBits.underline) attrs += ' text-decoration="underline"';
  if (style & StyleBits.subscript) attrs += ' baseline-shift="sub" font-size="smaller"';
  else if (style & StyleBits.superscript) attrs += ' baseline-shift="super" font-size="smaller"';
  return attrs;
}

/** Which of bold, italic and monospace every text of the label has. */
export function commonLabelStyle(layout: LabelLayout): StyleBits {
  const texts = layout.lines.flat().filter((run) => run.icon === undefined && run.text);
  if (texts.length === 0) return 0;
  const all = StyleBits.bold | StyleBits.italic | StyleBits.monospace;
  return texts.reduce((common, run) => common & run.style, all);
}

/** The attributes with those of bold, italic and monospace, where they don't set these themselves. */
export function addFontAttrs(attrs: string, style: StyleBits): string {
  let added = attrs;
  if (style & StyleBits.bold && !attrs.includes(' font-weight=')) added += bold;
  if (style & StyleBits.italic && !attrs.includes(' font-style=')) added += italic;
  if (style & StyleBits.monospace && !attrs.includes(' font-family=')) added += monospace;
  return added;
}

/** The label as SVG with its middle at (cx, cy); `attrs`, with a blank before each, go on its text. */
export function drawLabel(
  layout: LabelLayout,
  cx: number,
  cy: number,
  attrs: string,
  iconLookup?: IconHook,
): string {
  const { lines, size, lineHeight } = layout;
  const [firstLine] = lines;
  if (!firstLine) return '';

  let top = cy - layout.height / 2;
  const onlyRun = lines.length === 1 && firstLine.length === 1 ? firstLine[0] : undefined;
  if (onlyRun && isText(onlyRun) && onlyRun.style === 0) {
    const baseline = top + lineHeight / 2 + size * baselineShift;
    return `<text${attrs} x="${svgNum(cx)}" y="${svgNum(baseline)}" text-anchor="middle">${escapeXml(onlyRun.text)}</text>`;
  }

  const common = commonLabelStyle(layout);
  const paint = objectPaint(attrs);
  const iconSide = size * iconScale;
  let spans = '';
  let objects = '';
  for (const [index, line] of lines.entries()) {
    const height = layout.heights?.[index] ?? lineHeight;
    const middle = top + height / 2;
    const baseline = ` y="${svgNum(middle + size * baselineShift)}"`;
    if (line.every(isText)) {
      const place = ` x="${svgNum(cx)}"${baseline}`;
      if (line.length === 0) spans += `<tspan${place}> </tspan>`;
      for (const [at, run] of line.entries()) spans += drawSpan(run, at === 0 ? place : '', common);
    } else {
      let x = cx - (layout.widths[index] ?? 0) / 2;
      for (const run of line) {
        if (run.math) objects += drawMath(run.math, x, middle, size, paint);
        else if (run.icon !== undefined) {
          objects += iconSvg(run.icon, x, middle - iconSide / 2, iconSide, iconLookup, paint.attrs);
        } else if (run.text) {
          const place = ` x="${svgNum(x)}"${baseline} text-anchor="start"`;
          spans += drawSpan(run, place, common);
        }
        x += run.width;
      }
    }
    top += height;
  }
  return `<text${addFontAttrs(attrs, common)} text-anchor="middle" xml:space="preserve">${spans}</text>${objects}`;
}

const drawSpan = (run: LabelRun, place: string, common: StyleBits) =>
  `<tspan${place}${fontAttrs(run.style & ~common)}>${escapeXml(run.text)}</tspan>`;

/** Icons and formulas are no text: a label's ink reaches them as a colour, its halo formulas as a box behind them. */
interface ObjectPaint {
  readonly attrs: string;
  readonly halo?: string;
}

function objectPaint(attrs: string): ObjectPaint {
  const style = /\sstyle="([^"]*)"/.exec(attrs)?.[1] ?? '';
  const fill = (declared(style, 'fill') ?? attribute(attrs, 'fill') ?? '').trim();
  if (fill === 'none') return { attrs: '', halo: attribute(attrs, 'stroke') ?? 'none' };
  const opacity = declared(style, 'opacity');
  return {
    attrs: (fill && ` color="${fill}"`) + (opacity === undefined ? '' : ` opacity="${opacity}"`),
  };
}

const attribute = (attrs: string, name: string) =>
  new RegExp(`\\s${name}="([^"]*)"`).exec(attrs)?.[1];

const declared = (style: string, name: string) =>
  new RegExp(`(?:^|;)\\s*${name}:([^;]*)`).exec(style)?.[1]?.trim();

function drawMath(math: MathDrawing, x: number, middle: number, size: number, paint: ObjectPaint) {
  const box = boxAttrs(x, middle - math.height / 2, math.width, math.height);
  if (paint.halo !== undefined) return `<rect${box} rx="2" fill="${paint.halo}"/>`;
  if (math.svg !== undefined) {
    return `<svg class="dravik-math"${box} overflow="visible"${paint.attrs}>${math.svg}</svg>`;
  }
  const style =
    'display:flex;align-items:center;justify-content:center;width:100%;height:100%;' +
    `font-size:${svgNum(size)}px;line-height:normal;white-space:nowrap`;
  return (
    `<foreignObject class="dravik-math"${box} overflow="visible"${paint.attrs}>` +
    `<div xmlns="http://www.w3.org/1999/xhtml" style="${style}">${math.html}</div></foreignObject>`
  );
}
