import { configSection, type DiagramConfig } from '../../engine/config';
import type { RenderOptions } from '../../engine/type-module';
import type { LabelLayout } from '../../kit/drawing/label-types';
import type { LabelMaker } from '../../kit/drawing/remembered-labels';
import { labelWrapWidth } from '../../kit/drawing/responsive-fitting';
import { numberMovedInto } from '../../kit/keeping/type-settings';
import type { GridPlacement } from './grid';
import type {
  ArchitectureEdge,
  ArchitectureGroup,
  ArchitectureModel,
  ArchitectureNode,
} from './model';
import type { GridBox } from './space';
import { Tracks } from './tracks';

export interface ArchitectureSettings {
  readonly labels: LabelMaker;
  readonly iconSize: number;
  readonly fontSize: number;
  readonly edgeLabelSize: number;
  /** Between the border of a group and what it holds. */
  readonly padding: number;
  /** Between neighbouring columns and rows. */
  readonly gap: number;
  readonly serviceWidth: number;
  readonly groupTitleWidth: number;
}

export function readSettings(
  config: DiagramConfig,
  options: RenderOptions,
  labels: LabelMaker,
  narrow: boolean,
): ArchitectureSettings {
  const section = configSection(config, 'architecture');
  const iconSize = numberMovedInto(section.get('iconSize'), 48, 8, 512);
  const fontSize = numberMovedInto(section.get('fontSize'), options.fontSize ?? 16, 4, 128);
  const padding = numberMovedInto(section.get('padding'), 20, 0, 256);
  return {
    labels,
    iconSize,
    fontSize,
    edgeLabelSize: Math.round(fontSize * 0.875),
    padding: narrow ? Math.min(padding, 12) : padding,
    gap: narrow ? 24 : Math.max(40, Math.round(iconSize * 0.75)),
    serviceWidth: narrow ? Math.max(iconSize, 64) : Math.max(iconSize * 2.25, 96),
    groupTitleWidth: narrow ? Math.max(80, labelWrapWidth(options) / 2) : 320,
  };
}

/** The sides of a rectangle. */
export interface Bounds {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

export interface PlacedNode {
  readonly node: ArchitectureNode;
  readonly label: LabelLayout;
  /** With its label. */
  readonly width: number;
  readonly height: number;
  /** The middle of its upper side. */
  readonly x: number;
  readonly top: number;
}

export interface PlacedGroup {
  readonly group: ArchitectureGroup;
  readonly title: LabelLayout;
  readonly titleBlock: TitleBlock;
  readonly bounds: Bounds;
}

interface TitleBlock {
  readonly width: number;
  readonly height: number;
  readonly iconSize: number;
}

export interface ArchitectureLayout {
  readonly nodes: ReadonlyMap<string, PlacedNode>;
  readonly groups: ReadonlyMap<string, PlacedGroup>;
  readonly edgeLabels: ReadonlyMap<ArchitectureEdge, LabelLayout>;
  /** Where lines can pass between all columns and rows, and around them. */
  readonly strips: () => { readonly x: readonly number[]; readonly y: readonly number[] };
  readonly width: number;
  readonly height: number;
}

/** A line that passes around all services keeps this distance. */
const outside = 12;
const labelGap = 4;
const edgeLabelWidth = 160;
/** Between a group's title and its border, above and below together. */
const titleBorder = 12;
const titleIconGap = 6;

const even = (length: number) => 2 * Math.ceil(length / 2);

/** Turns the cells of the grid into places and sizes. `titleRoom` makes groups wider, by their ids. */
export function layOutArchitecture(
  model: ArchitectureModel,
  grid: GridPlacement,
  settings: ArchitectureSettings,
  titleRoom: ReadonlyMap<string, number> = new Map(),
): ArchitectureLayout {
  const { labels, iconSize, fontSize, edgeLabelSize, serviceWidth, gap } = settings;
  const measured = Array.from(model.nodes.values(), (node, index) => {
    const label = labels(node.title ?? '', true, fontSize, serviceWidth);
    const width = Math.max(iconSize, even(label.width));
    const height = iconSize + (label.height && labelGap + label.height);
    return { node, label, width, height, cell: grid.nodes[index] ?? noCell };
  });
  const groups = Array.from(model.groups.values(), (group, index) => ({
    group,
    cell: grid.groups[index] ?? noCell,
  }));
  const holders = new Set(
    [...model.nodes.values(), ...model.groups.values()].map((each) => each.in),
  );
  const empty = groups.filter(({ group }) => !holders.has(group.id));
  const columns = new Tracks(
    [
      ...measured.map(({ cell, width }) => ({ at: cell.col, size: width })),
      ...empty.map(({ cell }) => ({ at: cell.col, size: iconSize })),
    ],
    gap,
  );
  const rows = new Tracks(
    [
      ...measured.map(({ cell, height }) => ({ at: cell.row, size: height })),
      ...empty.map(({ cell }) => ({ at: cell.row, size: iconSize / 2 })),
    ],
    gap,
  );

  const cells = new Map(measured.map(({ node, cell }) => [node.id, cell]));
  const edgeLabels = new Map<ArchitectureEdge, LabelLayout>();
  for (const edge of model.edges) {
    const label = labels(edge.title ?? '', true, edgeLabelSize, edgeLabelWidth);
    edgeLabels.set(edge, label);
    const one = cells.get(edge.left.id) ?? noCell;
    const other = cells.get(edge.right.id) ?? noCell;
    if (label.width > 0) makeLabelRoom(columns, rows, one, other, label);
  }

  const margins = measureMargins(groups, columns, rows, settings, titleRoom);
  const width = columns.settle();
  const height = rows.settle();
  const placedNodes = measured.map(({ cell, ...node }): PlacedNode => ({
    ...node,
    x: columns.start(cell.col) + columns.size(cell.col) / 2,
    top: rows.start(cell.row),
  }));
  const placedGroups = groups.map(({ group, cell }): PlacedGroup => {
    const { margin, ...titles } = margins.get(group.id) ?? noMargins;
    const lastCol = cell.col + cell.cols - 1;
    const lastRow = cell.row + cell.rows - 1;
    const bounds = {
      left: columns.start(cell.col) - margin.left,
      top: rows.start(cell.row) - margin.top,
      right: columns.start(lastCol) + columns.size(lastCol) + margin.right,
      bottom: rows.start(lastRow) + rows.size(lastRow) + margin.bottom,
    };
    return { group, ...titles, bounds };
  });
  return {
    nodes: new Map(placedNodes.map((placed) => [placed.node.id, placed])),
    groups: new Map(placedGroups.map((placed) => [placed.group.id, placed])),
    edgeLabels,
    strips: () => ({ x: columns.strips(outside), y: rows.strips(outside) }),
    width,
    height,
  };
}

const noCell: GridBox = { col: 0, row: 0, cols: 1, rows: 1 };

/** Widens the gaps in which the label of an edge will stand. */
function makeLabelRoom(
  columns: Tracks,
  rows: Tracks,
  one: GridBox,
  other: GridBox,
  label: LabelLayout,
): void {
  if (one.col !== other.col) {
    columns.widenGap(Math.min(one.col, other.col), Math.ceil(label.width) + 28);
    return;
  }
  columns.widen(one.col, even(label.width) + 8);
  if (one.row !== other.row) {
    rows.widenGap(Math.min(one.row, other.row), Math.ceil(label.height) + 24);
  }
}

interface Margins {
  readonly margin: Bounds;
  readonly title: LabelLayout;
  readonly titleBlock: TitleBlock;
}

const noBounds: Bounds = { left: 0, top: 0, right: 0, bottom: 0 };
const noMargins = { margin: noBounds } as Margins;

/** How far groups reach around what they hold: a group whose border lies beside that of one inside it reaches further. */
function measureMargins(
  groups: readonly { readonly group: ArchitectureGroup; readonly cell: GridBox }[],
  columns: Tracks,
  rows: Tracks,
  settings: ArchitectureSettings,
  titleRoom: ReadonlyMap<string, number>,
): ReadonlyMap<string, Margins> {
  const { labels, fontSize, padding, groupTitleWidth } = settings;
  const cells = new Map(groups.map(({ group, cell }) => [group.id, cell]));
  const inner = new Map<string, Bounds>();
  const margins = new Map<string, Margins>();
  for (const { group, cell } of groups.toReversed()) {
    const title = labels(group.title ?? '', true, fontSize, groupTitleWidth);
    const titleBlock = titleBlockOf(
      title,
      group.icon === undefined ? 0 : Math.round(fontSize * 1.25),
    );
    const inside = inner.get(group.id) ?? noBounds;
    const lastCol = cell.col + cell.cols - 1;
    const lastRow = cell.row + cell.rows - 1;
    const above = titleBlock.height && titleBlock.height + titleBorder;
    const left = padding + inside.left;
    const natural = left + columns.extent(cell.col, lastCol) + padding + inside.right;
    const missing = titleBlock.width && Math.ceil(Math.max(0, titleBlock.width + 20 - natural));
    const margin = {
      left,
      right: padding + inside.right + missing + (titleRoom.get(group.id) ?? 0),
      top: Math.max(padding, above) + inside.top,
      bottom: padding + inside.bottom,
    };
    margins.set(group.id, { margin, title, titleBlock });
    columns.addBorders(cell.col, lastCol, margin.left, margin.right);
    rows.addBorders(cell.row, lastRow, margin.top, margin.bottom);

    const outer = cells.get(group.in ?? '');
    if (group.in === undefined || !outer) continue;
    const known = inner.get(group.in) ?? noBounds;
    const isAt = (one: number, other: number, size: number) => (one === other ? size : 0);
    inner.set(group.in, {
      left: Math.max(known.left, isAt(cell.col, outer.col, margin.left)),
      top: Math.max(known.top, isAt(cell.row, outer.row, margin.top)),
      right: Math.max(known.right, isAt(lastCol, outer.col + outer.cols - 1, margin.right)),
      bottom: Math.max(known.bottom, isAt(lastRow, outer.row + outer.rows - 1, margin.bottom)),
    });
  }
  return margins;
}

const titleBlockOf = (title: LabelLayout, iconSize: number): TitleBlock => ({
  width: title.width + iconSize + (title.width > 0 && iconSize > 0 ? titleIconGap : 0),
  height: Math.max(title.height, iconSize),
  iconSize,
});
