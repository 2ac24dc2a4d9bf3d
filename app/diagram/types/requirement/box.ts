import { labelInkAttr } from '../../engine/colours';
import { svgNum } from '../../engine/svg-text';
import { StyleBits } from '../../engine/text-style';
import type { IconHook } from '../../engine/type-module';
import { drawBox, nodePaint } from '../../kit/drawing/box-drawing';
import { layer } from '../../kit/drawing/drawing-frame';
import { drawLabel } from '../../kit/drawing/label-drawing';
import type { LabelLayout } from '../../kit/drawing/label-types';
import { drawLeftLabel } from '../../kit/drawing/left-labels';
import type { LabelMaker } from '../../kit/drawing/remembered-labels';
import { unwrappedWidth } from '../../kit/drawing/responsive-fitting';
import { withRoundedCorners } from '../../kit/drawing/style-attributes';
import { compileNodeStyles, type CompiledStyle } from '../../kit/drawing/style-compiler';
import { path } from '../../kit/drawing/svg-path';
import { strokes } from '../../kit/shapes/shape-geometry';
import type { RequirementBox } from './model';

const leastWidth = 120;
const margin = 10;
const sideMargin = 14;
const columnGap = 12;
const rowGap = 2;
const nameWrap = 280;
const valueWrap = 240;
const narrowWrap = 130;
const lowValueWrap = 150;

/** What boxes are measured with. */
export interface BoxSettings {
  readonly labels: LabelMaker;
  readonly fontSize: number;
  readonly smallSize: number;
  /** The drawing was too wide: texts wrap early. */
  readonly compact: boolean;
  /** It was too wide even so: values stand below their keys. */
  readonly tight: boolean;
}

interface FieldRow {
  readonly key: LabelLayout;
  readonly value: LabelLayout;
  /** How far the value stands right of its key, or below it. */
  readonly x: number;
  readonly drop: number;
  readonly h: number;
}

/** A requirement or an element: its kind and name, and below a line its fields. */
export interface BoxLayout {
  readonly w: number;
  readonly h: number;
  readonly style: CompiledStyle;
  readonly kind: LabelLayout;
  readonly name: LabelLayout;
  readonly rows: readonly FieldRow[];
}

export function layoutBox(
  { name, kind, fields, styles }: RequirementBox,
  { labels, fontSize, smallSize: usualSmallSize, compact, tight }: BoxSettings,
): BoxLayout {
  const style = compileNodeStyles(styles, fontSize);
  const { bits } = style;
  const smallSize = style.fontSize ?? usualSmallSize;
  const kindLabel = labels(`«${kind}»`, false, smallSize, unwrappedWidth, bits);
  const nameLabel = labels(
    name,
    true,
    style.fontSize ?? fontSize,
    compact ? narrowWrap : nameWrap,
    bits | StyleBits.bold,
  );
  const wrap = tight ? lowValueWrap : compact ? narrowWrap : valueWrap;
  const texts = fields
    .filter(([, value]) => value)
    .map(([key, value]) => ({
      key: labels(key, false, smallSize, unwrappedWidth, bits),
      value: labels(value, true, smallSize, wrap, bits),
    }));
  const keyWidth = Math.max(0, ...texts.map(({ key }) => key.width));
  const x = tight ? 0 : keyWidth + columnGap;
  const rows = texts.map(({ key, value }): FieldRow => {
    const drop = tight ? key.height : 0;
    return {
      key,
      value,
      x,
      drop,
      h: Math.max(key.height, value.height + drop),
    };
  });
  const widest = Math.max(
    kindLabel.width,
    nameLabel.width,
    keyWidth,
    ...rows.map(({ x, value }) => x + value.width),
  );
  const rowsHeight = rows.reduce((sum, { h }) => sum + h + rowGap, -rowGap);
  return {
    w: Math.max(leastWidth, widest + 2 * sideMargin),
    h:
      2 * margin +
      kindLabel.height +
      nameLabel.height +
      (rows.length > 0 ? rowsHeight + 2 * margin : 0),
    style,
    kind: kindLabel,
    name: nameLabel,
    rows,
  };
}

/** The box around (0, 0). */
export function drawRequirementBox(box: BoxLayout, icons: IconHook | undefined): string {
  const { w, h, style, kind, name, rows } = box;
  const [left, top] = [-w / 2, -h / 2];
  const ink = labelInkAttr(style);
  const faintInk = labelInkAttr(style, 'var(--_m)');
  const sized = ({ size }: LabelLayout) => ` font-size="${svgNum(size)}"`;

  const kindAttrs = ` class="dravik-stereotype"${sized(kind)}${faintInk}${style.text}`;
  const nameAttrs = ` class="dravik-label"${sized(name)} font-weight="var(--_hw)"${ink}${style.text}`;
  const nameTop = top + margin + kind.height;
  const head =
    drawBox(left, top, w, h, withRoundedCorners(nodePaint(style.shape))) +
    drawLabel(kind, 0, top + margin + kind.height / 2, kindAttrs, icons) +
    drawLabel(name, 0, nameTop + name.height / 2, nameAttrs, icons);
  const [firstRow] = rows;
  if (!firstRow) return head;

  const headBottom = nameTop + name.height + margin;
  let y = headBottom + margin;
  let fields = '';
  for (const { key, value, x, drop, h: rowHeight } of rows) {
    const keyAttrs = ` class="dravik-field"${faintInk}${style.text}`;
    const valueAttrs = ` class="dravik-value"${ink}${style.text}`;
    fields +=
      drawLeftLabel(key, left + sideMargin, y, keyAttrs, icons) +
      drawLeftLabel(value, left + sideMargin + x, y + drop, valueAttrs, icons);
    y += rowHeight + rowGap;
  }
  const line = ` class="dravik-divider" stroke="var(--_b)"${style.line}`;
  const divider = strokes(path`M${left},${headBottom}H${-left}`, line);
  return head + divider + layer('dravik-fields', fields, sized(firstRow.key));
}
