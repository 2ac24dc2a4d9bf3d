import type { DataMap } from '../../engine/config';
import { escapeXml } from '../../engine/svg-text';
import { StyleBits } from '../../engine/text-style';
import type { RenderOptions } from '../../engine/type-module';
import { emptyLabel, type LabelLayout } from '../../kit/drawing/label-types';
import type { LabelMaker } from '../../kit/drawing/remembered-labels';
import { unwrappedWidth } from '../../kit/drawing/responsive-fitting';
import {
  compileNodeStyles,
  compileStyles,
  type CompiledStyle,
} from '../../kit/drawing/style-compiler';
import { newLabelledEdge } from '../../kit/shapes/edge-label';
import { addLoopRoom } from '../../kit/shapes/loop-room';
import {
  isHorizontalDir,
  newCompoundNode,
  type CompoundEdge,
  type CompoundNode,
  type Direction,
} from '../../layout/records';
import {
  isDependency,
  type UseCaseEdge,
  type UseCaseGraph,
  type UseCaseNode,
} from './layout-model';
import type { SourceLabel } from './syntax';

export const figureWidth = 40;
export const figureHeight = 60;
export const figureGap = 6;
export const cellInset = 10;

/** How much room texts and nodes get. */
interface Room {
  readonly actorText: number;
  readonly nodeText: number;
  readonly edgeText: number;
  readonly valueText: number;
  /** What the ellipse of a use case adds to the width of its text. */
  readonly ellipse: number;
  readonly boundaryPad: number;
  /** The wanted distances of nodes are multiplied by it. */
  readonly spacing: number;
}

/** The usual room, and that of drawings that are too wide with the one before. */
export const rooms = [
  {
    actorText: 140,
    nodeText: 180,
    edgeText: 200,
    valueText: 260,
    ellipse: 44,
    boundaryPad: 20,
    spacing: 1,
  },
  {
    actorText: 84,
    nodeText: 112,
    edgeText: 100,
    valueText: 150,
    ellipse: 36,
    boundaryPad: 16,
    spacing: 0.5,
  },
  {
    actorText: 72,
    nodeText: 72,
    edgeText: 72,
    valueText: 120,
    ellipse: 28,
    boundaryPad: 10,
    spacing: 0.3,
  },
] as const satisfies readonly Room[];

const stereotypeWrap = 200;
const cellExtra = 8;

/** What one build of a drawing follows. */
export interface BuildSettings {
  readonly section: DataMap;
  readonly options: RenderOptions;
  readonly labels: LabelMaker;
  readonly fontSize: number;
  readonly smallSize: number;
  readonly direction: Direction;
  readonly room: Room;
  /** The drawing was too wide in its usual room. */
  readonly compact: boolean;
}

interface TableRow {
  readonly key: LabelLayout;
  readonly value: LabelLayout;
  readonly h: number;
}

export interface UseCaseBox {
  readonly node: UseCaseNode;
  readonly style: CompiledStyle;
  readonly label: LabelLayout;
  readonly stereotype: LabelLayout;
  /** The size of what is drawn; the box in the layout is larger when edges lead back to the node. */
  readonly w: number;
  readonly h: number;
  readonly box: CompoundNode;
  readonly rows: readonly TableRow[];
  /** The width of a table's column of keys, and the height of its header. */
  readonly keyW: number;
  readonly headH: number;
}

export interface UseCaseLine {
  readonly edge: UseCaseEdge;
  readonly style: CompiledStyle;
  readonly label: LabelLayout;
  readonly box: CompoundEdge;
}

/** Lays out a text so that plain ones are shown as written. */
function layoutText(
  labels: LabelMaker,
  { text, type }: SourceLabel,
  size: number,
  maxWidth: number,
  bits: StyleBits = 0,
): LabelLayout {
  const isMarkdown = type === 'markdown';
  const shown = isMarkdown ? text : escapeXml(text).replaceAll('\\', '&#92;');
  return labels(shown, isMarkdown, size, maxWidth, bits);
}

export const measureNodes = (
  { nodes }: UseCaseGraph,
  settings: BuildSettings,
): readonly UseCaseBox[] => nodes.map((node, seq) => measureNode(node, seq, settings));

function measureNode(node: UseCaseNode, seq: number, settings: BuildSettings): UseCaseBox {
  const { labels, fontSize, smallSize, room, direction } = settings;
  const { kind, parent } = node;
  const style = compileNodeStyles(node.styles, fontSize);
  const { bits } = style;
  const usualSize = kind === 'note' ? smallSize : fontSize;
  const textSize = style.fontSize ?? usualSize;
  const isWide = kind === 'boundary' || kind === 'json';
  const maxWidth = isWide ? unwrappedWidth : kind === 'actor' ? room.actorText : room.nodeText;
  const labelBits = kind === 'json' ? bits | StyleBits.bold : bits;
  const label = layoutText(labels, node.label, textSize, maxWidth, labelBits);
  const stereotype = node.stereotype
    ? layoutText(
        labels,
        { text: `«${node.stereotype}»`, type: 'text' },
        Math.round(fontSize * 0.8125),
        stereotypeWrap,
        bits,
      )
    : emptyLabel;
  const common = { node, style, label, stereotype, rows: [], keyW: 0, headH: 0 };
  if (kind === 'boundary') {
    const { boundaryPad } = room;
    const titleRoom = node.isPackage ? 28 : label.height > 0 ? 16 : boundaryPad;
    const box: CompoundNode = {
      ...newCompoundNode(0, 0, parent),
      isGroup: true,
      padX: boundaryPad,
      padBottom: boundaryPad,
      padTop: label.height + titleRoom,
      minW: label.width + 2 * boundaryPad,
      seq,
    };
    return { ...common, w: 0, h: 0, box };
  }
  const table = kind === 'json' ? measureTable(node, label, textSize, settings) : undefined;
  const { w, h } = table ?? sizeAround(node, label, stereotype, room);
  // Where the flow runs horizontally, figures stand on one line with what they lead to, and names hang below them.
  const isOnLine = kind === 'actor' && isHorizontalDir(direction);
  const layoutH = isOnLine ? 2 * (h - figureHeight / 2) : h;
  return { ...common, ...table, w, h, box: { ...newCompoundNode(w, layoutH, parent), seq } };
}

function sizeAround(
  { kind, business }: UseCaseNode,
  label: LabelLayout,
  stereotype: LabelLayout,
  room: Room,
): { readonly w: number; readonly h: number } {
  const width = Math.max(label.width, stereotype.width);
  const height = label.height + stereotype.height;
  if (kind === 'actor') {
    return { w: Math.max(figureWidth, width), h: figureHeight + figureGap + height };
  }
  if (kind === 'ellipse') {
    const ends = room.ellipse + (business ? 12 : 0);
    return { w: Math.max(width + ends, 2 * room.ellipse), h: Math.max(height + 28, 48) };
  }
  if (kind === 'note') return { w: width + 26, h: height + 18 };
  return { w: Math.max(width + 32, 80), h: Math.max(height + 24, 44) };
}

function measureTable(
  { rows = [] }: UseCaseNode,
  header: LabelLayout,
  textSize: number,
  { labels, smallSize, room }: BuildSettings,
) {
  const leastRow = Math.round(smallSize * 1.5);
  const cells = rows.map(({ key, value }): TableRow => {
    const keyLabel = layoutText(labels, { text: key, type: 'text' }, smallSize, unwrappedWidth);
    const valueLabel = layoutText(labels, { text: value, type: 'text' }, smallSize, room.valueText);
    const h = Math.max(keyLabel.height, valueLabel.height, leastRow) + cellExtra;
    return { key: keyLabel, value: valueLabel, h };
  });
  const widest = (widths: readonly number[]) => widths.reduce((most, w) => Math.max(most, w), 0);
  const widestKey = widest(cells.map(({ key }) => key.width));
  const keyW = widestKey > 0 ? widestKey + 2 * cellInset : 0;
  const valueW = widest(cells.map(({ value }) => value.width)) + 2 * cellInset;
  const headH = Math.max(header.height, Math.round(textSize * 1.5)) + cellExtra;
  return {
    rows: cells,
    keyW,
    headH,
    w: Math.max(header.width + 2 * cellInset, keyW + valueW, 72),
    h: headH + cells.reduce((sum, { h }) => sum + h, 0),
  };
}

/** Gives the nodes of a finished layout the places and sizes of what is drawn. */
export function settleNodes(nodes: readonly UseCaseBox[], isSideways: boolean): void {
  for (const { node, box, w, h } of nodes) {
    if (box.isGroup) continue;
    if (node.kind === 'actor' && isSideways) box.y += (h - figureHeight) / 2;
    Object.assign(box, { w, h });
  }
}

/** Measures the edges. Those that lead back to their node make its box in the layout larger. */
export function measureEdges(
  { edges }: UseCaseGraph,
  nodes: readonly UseCaseBox[],
  { labels, fontSize, smallSize, room, direction }: BuildSettings,
): readonly UseCaseLine[] {
  return edges.map((edge): UseCaseLine => {
    const { src, dst, type, minlen } = edge;
    const text: SourceLabel | undefined = isDependency(edge)
      ? { text: `«${type}»`, type: 'text' }
      : edge.label;
    const label = text ? layoutText(labels, text, smallSize, room.edgeText) : emptyLabel;
    const box = newLabelledEdge(src, dst, label, minlen);
    const node = nodes[src];
    if (node && src === dst) addLoopRoom(node.box, box, isHorizontalDir(direction));
    return { edge, style: compileStyles(edge.styles, fontSize), label, box };
  });
}
