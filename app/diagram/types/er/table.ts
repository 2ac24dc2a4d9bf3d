import { contrastInk, inkOnDark, inkOnLight, labelInkAttr } from '../../engine/colours';
import { escapeXml, svgNum } from '../../engine/svg-text';
import { StyleBits } from '../../engine/text-style';
import type { DiagramLink, RenderOptions } from '../../engine/type-module';
import { drawBox, nodePaint } from '../../kit/drawing/box-drawing';
import { layer } from '../../kit/drawing/drawing-frame';
import { baselineShift, drawLabel } from '../../kit/drawing/label-drawing';
import type { LabelLayout } from '../../kit/drawing/label-types';
import { drawLeftLabel } from '../../kit/drawing/left-labels';
import type { LabelMaker } from '../../kit/drawing/remembered-labels';
import { unwrappedWidth } from '../../kit/drawing/responsive-fitting';
import {
  declaresFill,
  roundedCornersStyle,
  withRoundedCorners,
} from '../../kit/drawing/style-attributes';
import type { CompiledStyle } from '../../kit/drawing/style-compiler';
import { path } from '../../kit/drawing/svg-path';
import { expandGenerics } from '../../kit/keeping/generics';
import { internalLink } from '../../kit/shapes/node-links';
import { strokes } from '../../kit/shapes/shape-geometry';
import type { ErAttribute } from './model';

const headerWrap = 240;
const bareMargin = 12;
const headerMargin = 9;
/** The air beside a header, beside the columns and between them; and how wide a table is at least. */
const usualAir = { header: 18, side: 12, column: 16, leastWidth: 96 };
const tightAir = { header: 10, side: 8, column: 10, leastWidth: 72 };
const rowGap = 9;
const commentWrap = 260;
const narrowComment = 120;
const lowComment = 160;

/** What tables are measured with. */
export interface TableSettings {
  readonly labels: LabelMaker;
  readonly fontSize: number;
  /** The drawing was too wide: comments wrap early. */
  readonly compact: boolean;
  /** It was too wide even so: comments stand below the names. */
  readonly tight: boolean;
  readonly hasMonoAttributes: boolean;
}

interface TableRow {
  /** Type, name, keys and comment. */
  readonly cells: readonly LabelLayout[];
  readonly h: number;
  /** How far the comment stands below the name. */
  readonly commentDrop: number;
}

/** An entity with its attributes; without any it is a plain box. */
export interface Table {
  readonly w: number;
  readonly h: number;
  readonly header: LabelLayout;
  readonly headerHeight: number;
  readonly rows: readonly TableRow[];
  /** Where the columns begin, from the left side on. */
  readonly columns: readonly number[];
  readonly rowSize: number;
}

export function layoutTable(
  name: string,
  attributes: readonly ErAttribute[],
  style: CompiledStyle,
  least: { readonly w: number; readonly h: number },
  settings: TableSettings,
): Table {
  const { labels, fontSize, tight } = settings;
  const air = tight ? tightAir : usualAir;
  const headerSize = style.fontSize ?? fontSize;
  const header = labels(name, true, headerSize, headerWrap, style.bits | StyleBits.bold);
  const textHeight = Math.max(header.height, Math.round(headerSize * 1.5));
  const leastTableWidth = Math.max(header.width + 2 * air.header, air.leastWidth, least.w);
  const rowSize = style.fontSize ?? Math.round(fontSize * 0.875);
  if (attributes.length === 0) {
    const h = Math.max(textHeight + 2 * bareMargin, least.h);
    return { w: leastTableWidth, h, header, headerHeight: h, rows: [], columns: [], rowSize };
  }

  const rows = attributes.map((attribute) => layoutRow(attribute, rowSize, style, settings));
  const { width, columns } = placeColumns(rows, leastTableWidth, settings.tight);
  const headerHeight = textHeight + 2 * headerMargin;
  const h = rows.reduce((sum, row) => sum + row.h, headerHeight);
  return { w: width, h, header, headerHeight, rows, columns, rowSize };
}

function layoutRow(
  { type, name, keys, comment }: ErAttribute,
  size: number,
  style: CompiledStyle,
  { labels, fontSize, hasMonoAttributes, compact, tight }: TableSettings,
): TableRow {
  const keySize = style.fontSize ?? (tight ? size : Math.round(fontSize * 0.75));
  const bits = style.bits | (hasMonoAttributes ? StyleBits.monospace : 0);
  const wrap = tight ? lowComment : compact ? narrowComment : commentWrap;
  const cells = [
    labels(escapeGenerics(type), true, size, unwrappedWidth, bits),
    labels(escapeGenerics(name), true, size, unwrappedWidth, bits),
    labels(keys.join(', '), false, keySize, unwrappedWidth, bits),
  ];
  const note = labels(escapeGenerics(comment), true, size, wrap, style.bits);
  const height = Math.max(lineHeightOf(size), ...cells.map((cell) => cell.height));
  return {
    cells: [...cells, note],
    h: rowGap + (tight ? height + note.height : Math.max(height, note.height)),
    commentDrop: tight ? height : 0,
  };
}

/** Columns without any text take no room; what is left over goes to the others alike. */
function placeColumns(rows: readonly TableRow[], leastTableWidth: number, tight: boolean) {
  const { side, column: gap } = tight ? tightAir : usualAir;
  const widthOf = (column: number) =>
    rows.reduce((widest, { cells }) => Math.max(widest, cells[column]?.width ?? 0), 0);
  const widths = (tight ? [0, 1, 2] : [0, 1, 2, 3]).map(widthOf);
  const filled = widths.filter((width) => width > 0);
  const content = filled.reduce((sum, width) => sum + width + gap, 2 * side - gap);

  const lowComments = tight ? widthOf(3) : 0;
  const withComments = lowComments > 0 ? 2 * side + widthOf(0) + gap + lowComments : 0;
  const width = Math.max(content, withComments, leastTableWidth);
  const share = lowComments > 0 ? 0 : (width - content) / filled.length;
  let x = side;
  const columns = widths.map((columnWidth) => {
    const start = x;
    if (columnWidth > 0) x += columnWidth + share + gap;
    return start;
  });
  return { width, columns: tight ? [...columns, columns[1] ?? 0] : columns };
}

const lineHeightOf = (size: number) => Math.round(size * 1.5);

/** A type such as "List~int~" with angle brackets that a label takes for text. */
function escapeGenerics(text: string): string {
  const expanded = expandGenerics(text);
  return expanded === text ? text : expanded.replaceAll('<', '&lt;').replaceAll('>', '&gt;');
}

/** The table of an entity around (0, 0). An `internalName` makes a link of its header. */
export function drawTable(
  table: Table,
  style: CompiledStyle,
  id: string,
  internalName: string | undefined,
  links: DiagramLink[],
  options: RenderOptions,
): string {
  const { w, h, header, headerHeight, rows } = table;
  const [left, top] = [-w / 2, -h / 2];
  const body = drawBox(left, top, w, h, withRoundedCorners(nodePaint(style.shape)));
  const headerAttrs = ` class="dravik-label" font-weight="var(--_hw)"${labelInkAttr(style)}${style.text}`;
  let title = drawLabel(header, 0, top + headerHeight / 2, headerAttrs, options.icons);
  if (title && internalName) title = internalLink(title, internalName, id, links, options);
  if (rows.length === 0) return body + title;

  const stroke = ` stroke="${style.stroke === undefined ? 'var(--_b)' : escapeXml(style.stroke)}"`;
  const divider = path`M${left},${top + headerHeight}H${-left}`;
  const outline = ` fill="none" stroke="var(--_b)"${style.line}`;
  return (
    body +
    drawStripes(table, style) +
    strokes(divider, ` class="dravik-er-divider"${stroke}`) +
    drawBox(left, top, w, h, withRoundedCorners(outline)) +
    title +
    drawRows(table, style, options)
  );
}

/** Every other row is lighter, or on a fill of the author's less like its ink. */
function drawStripes({ w, h, headerHeight, rows }: Table, { shape, text }: CompiledStyle): string {
  const left = -w / 2;
  let top = headerHeight - h / 2;
  let stripes = '';
  for (const [index, row] of rows.entries()) {
    if (index % 2 === 0) {
      const isLast = index === rows.length - 1;
      stripes += drawBox(left, top, w, row.h, isLast ? roundedCornersStyle : '');
      if (isLast) stripes += drawBox(left, top, w, row.h / 2, '');
    }
    top += row.h;
  }
  if (!declaresFill(shape)) return layer('dravik-er-stripes', stripes, ' fill="var(--_bg)"');
  const ink = contrastInk(shape);
  const usual = ink === inkOnLight ? inkOnDark : ink === inkOnDark ? inkOnLight : 'var(--_bg)';
  // What would read on the author's ink is a ground for it.
  const fill = contrastInk(text) ?? usual;
  const opacity = fill === usual ? 0.6 : 0.25;
  return layer('dravik-er-stripes', stripes, ` fill="${fill}" opacity="${opacity}"`);
}

const cellClasses = ['type', 'name', 'keys', 'comment'];

function drawRows(table: Table, style: CompiledStyle, { icons }: RenderOptions): string {
  const { w, h, headerHeight, rows, columns, rowSize } = table;
  let top = headerHeight - h / 2;
  let texts = '';
  for (const row of rows) {
    const baseline = top + (rowGap + lineHeightOf(rowSize)) / 2 + baselineShift * rowSize;
    for (const [column, cell] of row.cells.entries()) {
      const kind = cellClasses[column] ?? '';
      const ink = labelInkAttr(style, kind === 'name' ? undefined : 'var(--_m)');
      const size = cell.size === rowSize ? '' : ` font-size="${svgNum(cell.size)}"`;
      const attrs = ` class="dravik-er-${kind}"${size}${ink}${style.text}`;
      const drop = kind === 'comment' ? row.commentDrop : 0;
      const cellTop = baseline + drop - baselineShift * cell.size - cell.lineHeight / 2;
      texts += drawLeftLabel(cell, (columns[column] ?? 0) - w / 2, cellTop, attrs, icons);
    }
    top += row.h;
  }
  return layer('dravik-er-attributes', texts, ` font-size="${svgNum(rowSize)}"`);
}
