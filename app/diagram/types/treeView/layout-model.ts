import type { DataMap } from '../../engine/config';
import { decodeEntities } from '../../engine/entities';
import { StyleBits, type TextMeasurer } from '../../engine/text-style';
import { elbow } from '../../kit/drawing/elbow';
import type { LabelLayout } from '../../kit/drawing/label-types';
import { wrapPlainText } from '../../kit/drawing/plain-wrapping';
import { path } from '../../kit/drawing/svg-path';
import { numberWithin } from '../../kit/keeping/type-settings';
import { iconOf } from './icons';
import type { TreeViewEntry, TreeViewModel, TreeViewNode } from './model';

const iconGap = 6;
const columnGap = 16;
/** In a narrow place: what is left to the names of the deepest nodes, and to any. */
const roomForDeepest = 120;
const leastLabel = 40;
const leastStep = 2;
/** Where the line below a node goes down, from where its row begins. */
const guideInset = 7;
const mostCornerRadius = 4;
const guideGap = 2;

interface TreeViewSettings {
  readonly paddingX: number;
  readonly paddingY: number;
  readonly rowIndent: number;
  readonly lineThickness: number;
}

export const readSettings = (section: DataMap): TreeViewSettings => ({
  paddingX: numberWithin(section.get('paddingX'), 5, 0, 100),
  paddingY: numberWithin(section.get('paddingY'), 2, 0, 100),
  rowIndent: numberWithin(section.get('rowIndent'), 15, 0, 400),
  lineThickness: numberWithin(section.get('lineThickness'), 1, 0.25, 12),
});

export interface TreeViewRow {
  readonly node: TreeViewNode;
  readonly parent: TreeViewRow | undefined;
  readonly children: TreeViewRow[];
  readonly x: number;
  readonly top: number;
  readonly height: number;
  /** The middle of its icon, to which the line from its parent leads. */
  readonly middle: number;
  readonly icon: string | undefined;
  readonly labelX: number;
  readonly label: LabelLayout;
  /** Stands in a column of its own, or below the name in a narrow place. */
  readonly description: LabelLayout;
}

export interface TreeViewLayout {
  readonly rows: readonly TreeViewRow[];
  readonly width: number;
  readonly height: number;
  /** Where the descriptions stand; nothing where each stands below its name. */
  readonly descriptionX: number | undefined;
}

/** `room` is the width of a narrow place, in which texts are wrapped. */
export function layoutTree(
  { entries }: TreeViewModel,
  section: DataMap,
  settings: TreeViewSettings,
  measurer: TextMeasurer,
  fontSize: number,
  nameStyle: StyleBits,
  room: { readonly place: number; readonly texts: number } | undefined,
): TreeViewLayout {
  const { paddingX, paddingY, rowIndent } = settings;
  const deepest = entries.reduce((most, { depth }) => Math.max(most, depth), 1);
  const fullStep = rowIndent + paddingX;
  const step = room
    ? Math.min(fullStep, Math.max(leastStep, (room.place - roomForDeepest) / deepest))
    : fullStep;
  const icons = new Map(entries.map((entry) => [entry, iconOf(entry.node, section)]));
  const familiesWithIcons = new Set(
    entries.filter((entry) => icons.get(entry)).map(({ parent }) => parent),
  );

  const rows = new Map<TreeViewEntry, TreeViewRow>();
  let top = 0;
  for (const entry of entries) {
    const { node, depth } = entry;
    const x = depth * step;
    const labelX = x + (familiesWithIcons.has(entry.parent) ? fontSize + iconGap : 0);
    const layout = (text: string, style: StyleBits) => {
      const width = room ? Math.max(leastLabel, room.texts - labelX) : Infinity;
      return wrapPlainText(decodeEntities(text), measurer, fontSize, width, style);
    };
    const weight = node.nodeType === 'directory' ? StyleBits.bold : 0;
    const label = layout(node.name, nameStyle | weight);
    const description = layout(node.description ?? '', StyleBits.italic);
    const texts = label.height + (room ? description.height : 0);
    const height = Math.max(Math.round(1.5 * fontSize), texts) + 2 * paddingY;
    const middle = top + paddingY + Math.max(fontSize, label.height) / 2;
    const parent = entry.parent && rows.get(entry.parent);
    const icon = icons.get(entry);
    const place = { x, top, height, middle, labelX };
    const row = { node, parent, children: [], icon, label, description, ...place };
    parent?.children.push(row);
    rows.set(entry, row);
    top += height;
  }

  const placed = [...rows.values()];
  const widest = (right: (row: TreeViewRow) => number) =>
    placed.reduce((most, row) => Math.max(most, right(row)), 0);
  const names = widest(({ labelX, label }) => labelX + label.width);
  const descriptionX = room ? undefined : names + columnGap;
  const width = widest(({ labelX, description }) =>
    description.height > 0 ? (descriptionX ?? labelX) + description.width : 0,
  );
  return { rows: placed, width: Math.max(names, width), height: top, descriptionX };
}

/** The lines from a row to those in it, as path data: down to the last one, and across to each. */
export function guidePath(row: TreeViewRow, paddingX: number): string {
  const x = row.x + guideInset;
  return row.children
    .map((child, index) => {
      const end = Math.max(x, child.x - paddingX);
      const { middle } = child;
      if (index < row.children.length - 1) return end > x ? path`M${x},${middle}H${end}` : '';
      const radius = Math.min(mostCornerRadius, end - x);
      const start = row.top + row.height - guideGap;
      return elbow(x, start, end, middle, radius);
    })
    .join('');
}
