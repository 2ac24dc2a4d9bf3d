import { labelInkAttr } from '../../engine/colours';
import { configSection, type DiagramConfig } from '../../engine/config';
import { decodeEntities } from '../../engine/entities';
import { measurerOf } from '../../engine/measuring';
import { seriesInkAttr } from '../../engine/palette';
import { escapeSourceText, escapeXml, svgNum } from '../../engine/svg-text';
import { StyleBits, type TextMeasurer } from '../../engine/text-style';
import type { Drawing, RenderOptions } from '../../engine/type-module';
import { drawBox } from '../../kit/drawing/box-drawing';
import { layoutTitle } from '../../kit/drawing/diagram-titles';
import { frameDrawing, layer } from '../../kit/drawing/drawing-frame';
import { clampToMaxWidth, labelWrapWidth } from '../../kit/drawing/responsive-fitting';
import {
  cssClassSuffix,
  declaresFill,
  withRoundedCorners,
} from '../../kit/drawing/style-attributes';
import { compileStyles, emptyStyle, type CompiledStyle } from '../../kit/drawing/style-compiler';
import { wrapSvgDocument } from '../../kit/drawing/svg-document';
import { drawTextLine } from '../../kit/drawing/text-line';
import { fitTextWidth } from '../../kit/drawing/text-fitting';
import { seriesColor } from '../../kit/drawing/theme-variables';
import { booleanOr, numberUpTo, textOr } from '../../kit/keeping/type-settings';
import { fullHeader, placeTiles, type PlacedTile } from './layout-model';
import { fitName } from './leaf-names';
import type { TreemapModel } from './model';
import { formatNumber } from './number-format';

const titleGap = 8;
const leastWidth = 200;
const lineHeight = 1.25;
const leafMargin = 4;
const headerMargin = 8;
const valueGap = 12;
/** A header shows a value when this many letters of the name still fit beside it. */
const leastLetters = 3;

/** What the tiles are drawn with. */
interface Brush {
  readonly measurer: TextMeasurer;
  readonly fontSize: number;
  /** What a tile is worth, as text; empty when values are hidden. */
  readonly valueOf: (tile: PlacedTile) => string;
  readonly styleOf: (tile: PlacedTile) => CompiledStyle;
}

export function drawTreemap(
  model: TreemapModel,
  config: DiagramConfig,
  options: RenderOptions,
): Drawing {
  const section = configSection(config, 'treemap');
  const { fontSize = 16 } = options;
  const padding = options.padding ?? numberUpTo(section.get('diagramPadding'), 8, 0, 2000);
  const measurer = measurerOf(options);
  const wantedWidth = 10 * numberUpTo(section.get('nodeWidth'), 64, 1, 400);
  const width = Math.round(clampToMaxWidth(options, wantedWidth, leastWidth, 2 * padding));
  const height = 10 * numberUpTo(section.get('nodeHeight'), 40, 1, 400);
  const gap = numberUpTo(section.get('padding'), undefined, 0, 200);
  const showsValues = booleanOr(section.get('showValues'), true);
  const format = textOr(section.get('valueFormat'), ',');
  const brush: Brush = {
    measurer,
    fontSize,
    valueOf: ({ value }) => (showsValues ? formatNumber(format, value) : ''),
    styleOf: classStyles(model, fontSize),
  };

  const tiles = placeTiles(model.roots, width, height, gap).filter(({ w, h }) => w > 0 && h > 0);
  const draw = (isSection: boolean, drawTile: (tile: PlacedTile, brush: Brush) => string) =>
    tiles
      .filter(({ node }) => Boolean(node.children) === isSection)
      .map((tile) => drawTile(tile, brush))
      .join('');
  const room = labelWrapWidth({ ...options, padding });
  const title = layoutTitle(model.title, measurer, fontSize, room);
  const frame = frameDrawing(title, titleGap, padding, width, height);
  const body =
    `${frame.title}<g transform="translate(${svgNum(frame.dx)},${svgNum(frame.dy)})">` +
    layer('dravik-sections', draw(true, drawSection), ` font-size="${headerSize(fontSize)}"`) +
    layer('dravik-leaves', draw(false, drawLeaf), ' text-anchor="middle" fill="var(--_bg)"') +
    '</g>';
  const svg = wrapSvgDocument('treemap', frame.width, frame.height, fontSize, options, model, body);
  return { svg, width: frame.width, height: frame.height, links: [] };
}

const headerSize = (fontSize: number) => Math.round(0.875 * fontSize);
const smallSize = (fontSize: number) => Math.round(0.75 * fontSize);
const smallestSize = (fontSize: number) => Math.round(0.5625 * fontSize);

function classStyles({ classes }: TreemapModel, fontSize: number): Brush['styleOf'] {
  const styles = new Map(
    Array.from(classes, ([name, declarations]) => [name, compileStyles(declarations, fontSize)]),
  );
  return ({ node }) => styles.get(node.classSelector ?? '') ?? emptyStyle;
}

function drawSection(tile: PlacedTile, { measurer, fontSize, valueOf, styleOf }: Brush): string {
  const { x, y, w, header, series } = tile;
  if (header === 0) return tileElement(tile, 'dravik-section', ' fill="none"', '', '');
  const style = styleOf(tile);
  const isFilled = declaresFill(style.shape);
  const ink = isFilled ? labelInkAttr(style) : '';
  const colour = seriesColor(series);
  const paint = ` fill="${colour}"${isFilled ? '' : ' fill-opacity="0.12"'} stroke="${colour}"${style.shape}`;

  const isFull = header === fullHeader;
  const size = style.fontSize ?? (isFull ? headerSize(fontSize) : smallSize(fontSize));
  const valueSize = style.fontSize ?? smallSize(fontSize);
  const value = isFull && valueSize * lineHeight <= header ? valueOf(tile) : '';
  const bits = style.bits | StyleBits.bold;
  const name = nameOf(tile);
  const nameWidth = measurer.width(name, size, bits);
  const room = w - 2 * headerMargin;
  const besideValue = room - measurer.width(value, valueSize, style.bits) - valueGap;
  // A value that cuts a name gives way, unless the name is cut anyway.
  const showsValue =
    value !== '' &&
    besideValue >= leastLetters * size &&
    (nameWidth <= besideValue || nameWidth > room);
  const shown =
    size * lineHeight < header
      ? fitTextWidth(name, showsValue ? besideValue : room, size, size, measurer, bits)
      : undefined;

  const middle = y + header / 2 + 1;
  const nameAttrs = `${isFull ? '' : ` font-size="${size}"`} font-weight="var(--_hw)"${ink}${style.text}`;
  const valueAttrs = ` class="dravik-value" font-size="${valueSize}" text-anchor="end"${ink || ' fill="var(--_m)"'}${style.text}`;
  const texts =
    (shown ? drawTextLine(shown.text, x + headerMargin, middle, size, nameAttrs) : '') +
    (showsValue ? drawTextLine(value, x + w - headerMargin, middle, valueSize, valueAttrs) : '');
  return tileElement(tile, 'dravik-section', paint, texts, shown?.text);
}

function drawLeaf(tile: PlacedTile, { measurer, fontSize, valueOf, styleOf }: Brush): string {
  const { x, y, w, h, series } = tile;
  const style = styleOf(tile);
  const ink = declaresFill(style.shape) ? labelInkAttr(style) : seriesInkAttr(series);
  const paint = ` fill="${seriesColor(series)}"${style.shape}`;

  const room = { width: w - 2 * leafMargin, height: (h - leafMargin) / lineHeight };
  const least = style.fontSize ?? smallestSize(fontSize);
  const most = style.fontSize ?? Math.min(fontSize, Math.floor(room.height));
  const name = fitName(nameOf(tile), room, most, least, measurer, style.bits);
  if (!name) return tileElement(tile, 'dravik-leaf', paint, '', undefined);

  const value = valueOf(tile);
  const valueSize = style.fontSize ?? Math.max(least, Math.round(0.8 * name.size));
  const rows = name.lines.map((text) => ({ text, size: name.size, isValue: false }));
  const nameHeight = rows.length * name.size;
  const showsValue =
    value !== '' &&
    nameHeight + valueSize <= room.height &&
    measurer.width(value, valueSize, style.bits) <= room.width;
  if (showsValue) rows.push({ text: value, size: valueSize, isValue: true });

  let top = y + h / 2 - ((nameHeight + (showsValue ? valueSize : 0)) * lineHeight) / 2;
  const texts = rows.map(({ text, size, isValue }) => {
    const middle = top + (size * lineHeight) / 2;
    top += size * lineHeight;
    const kind = isValue ? ' class="dravik-value"' : '';
    const attrs = `${kind} font-size="${svgNum(size)}"${ink}${style.text}`;
    return drawTextLine(text, x + w / 2, middle, size, attrs);
  });
  return tileElement(tile, 'dravik-leaf', paint, texts.join(''), name.lines.join(' '));
}

const nameOf = ({ node }: PlacedTile) => decodeEntities(node.name).trim();

function tileElement(
  tile: PlacedTile,
  kind: string,
  paint: string,
  texts: string,
  shownName: string | undefined,
): string {
  const { node, x, y, w, h } = tile;
  const corner = Math.min(w, h) / 4;
  const attrs = withRoundedCorners(paint);
  // A corner must not be rounder than a small tile.
  const rounded =
    corner < 4 ? attrs.replace('rx:var(--_r)', `rx:min(var(--_r),${svgNum(corner)}px)`) : attrs;
  return (
    `<g class="dravik-node ${kind}${cssClassSuffix(node.classSelector ?? '')}"` +
    ` data-id="${escapeSourceText(node.name)}">${tooltip(tile, shownName)}` +
    `${drawBox(x, y, w, h, rounded)}${texts}</g>`
  );
}

/** The whole name, behind those of the sections around it that show none; nothing when all of that can be read. */
function tooltip(tile: PlacedTile, shownName: string | undefined): string {
  const names = [nameOf(tile)];
  for (let { parent } = tile; parent && parent.header === 0; parent = parent.parent) {
    names.unshift(nameOf(parent));
  }
  const path = names.filter(Boolean).join(' › ');
  return path && path !== shownName ? `<title>${escapeXml(path)}</title>` : '';
}
