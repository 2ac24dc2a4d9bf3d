import type { DataMap } from '../../engine/config';
import type { RenderOptions } from '../../engine/type-module';
import type { LabelLayout } from '../../kit/drawing/label-types';
import { unwrappedWidth } from '../../kit/drawing/responsive-fitting';
import { spanOfSide } from '../../kit/shapes/side-ends';
import { compileNodeStyles, type CompiledStyle } from '../../kit/drawing/style-compiler';
import { classDeclarations, StyleCopies } from '../../kit/keeping/style-classes';
import { newLabelledEdge } from '../../kit/shapes/edge-label';
import { flowFinder } from '../../layout/nesting';
import {
  isHorizontalDir,
  newCompoundNode,
  normalizeDirection,
  type CompoundEdge,
  type CompoundNode,
  type Direction,
} from '../../layout/records';
import type { ErEdge, ErGraph, ErNode } from './layout-model';
import { SelfLoops } from './loops';
import type { ErModel } from './model';
import { layoutTable, type Table, type TableSettings } from './table';

const edgeLabelWrap = 200;
/** In a narrow place. */
const narrowEdgeLabel = 100;
const leastGroup = 96;

/** What one build of a drawing follows. */
export interface BuildSettings extends TableSettings {
  readonly section: DataMap;
  readonly options: RenderOptions;
  readonly direction: Direction;
}

export interface NodeDrawing {
  readonly node: ErNode;
  readonly style: CompiledStyle;
  /** The title of a subgraph, or the header of a table. */
  readonly label: LabelLayout;
  /** What only entities have. */
  readonly table?: Table;
  readonly loops: SelfLoops;
  /** Larger than the table when relationships lead back to it. */
  readonly box: CompoundNode;
}

export interface EdgeDrawing {
  readonly edge: ErEdge;
  readonly label: LabelLayout;
  readonly box: CompoundEdge;
}

export const textSize = ({ fontSize }: BuildSettings): number => Math.round(fontSize * 0.875);

export function measureEdges(
  edges: readonly ErEdge[],
  settings: BuildSettings,
): readonly EdgeDrawing[] {
  const wrap = settings.compact ? narrowEdgeLabel : edgeLabelWrap;
  return edges.map((edge) => {
    const label = settings.labels(edge.label, true, textSize(settings), wrap);
    return { edge, label, box: newLabelledEdge(edge.src, edge.dst, label) };
  });
}

/** Measures all nodes and makes their boxes for the layout, with room for the edges that lead back to them. */
export function measureNodes(
  { nodes }: ErGraph,
  model: ErModel,
  edges: readonly EdgeDrawing[],
  settings: BuildSettings,
): readonly NodeDrawing[] {
  const boxes = nodes.map(({ parent, entity, direction }, seq): CompoundNode => {
    const dir = direction === undefined ? undefined : normalizeDirection(direction);
    return { ...newCompoundNode(0, 0, parent), isGroup: !entity, dir, seq };
  });
  const flowAround = flowFinder(boxes, settings.direction);
  const loops = nodes.map(({ entity }, place) => {
    return new SelfLoops(entity !== undefined && isHorizontalDir(flowAround(place)));
  });
  for (const { label, box } of edges) if (box.src === box.dst) loops[box.src]?.add(box, label);

  const copies = new StyleCopies('er', 'ER diagram');
  return nodes.map((node, place): NodeDrawing => {
    const declarations = classDeclarations(model.styleClasses, node.cssClasses, copies);
    copies.copy(declarations, node.styles);
    const style = compileNodeStyles(declarations, settings.fontSize);
    const box = boxes[place] ?? newCompoundNode(0, 0);
    const own = loops[place] ?? new SelfLoops(false);
    if (!node.entity) {
      const label = measureGroup(node, style, box, settings);
      return { node, style, label, loops: own, box };
    }
    const { attributes } = node.entity;
    const table = layoutTable(node.label, attributes, style, own.leastSize, settings);
    box.w = table.w + own.room.w;
    box.h = table.h + own.room.h;
    box.span = spanOfSide(isHorizontalDir(flowAround(place)) ? table.h : table.w);
    return { node, style, label: table.header, table, loops: own, box };
  });
}

function measureGroup(
  { label: title }: ErNode,
  { fontSize: ownSize, bits }: CompiledStyle,
  box: CompoundNode,
  { labels, fontSize, compact }: BuildSettings,
): LabelLayout {
  const label = labels(title, true, ownSize ?? fontSize, unwrappedWidth, bits);
  const inset = compact ? 12 : 20;
  box.padX = inset;
  box.padTop = label.height > 0 ? label.height + 16 : 20;
  box.padBottom = inset;
  box.minW = Math.max(label.width + 28, leastGroup);
  return label;
}
