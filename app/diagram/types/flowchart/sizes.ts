import type { DataMap } from '../../engine/config';
import type { RenderOptions } from '../../engine/type-module';
import { emptyLabel, type LabelLayout } from '../../kit/drawing/label-types';
import type { LabelMaker } from '../../kit/drawing/remembered-labels';
import { labelWrapWidth, unwrappedWidth } from '../../kit/drawing/responsive-fitting';
import type { PlacedShape } from '../../kit/shapes/edge-ends-on-shapes';
import { newLabelledEdge } from '../../kit/shapes/edge-label';
import { addLoopRoom } from '../../kit/shapes/loop-room';
import { shapeHasLabel, shapeSize, shapeSpan } from '../../kit/shapes/shape-catalogue';
import { canonicalShape } from '../../kit/keeping/shape-names';
import {
  compileNodeStyles,
  compileStyles,
  type CompiledStyle,
} from '../../kit/drawing/style-compiler';
import { aboveZero, lengthSetting, numberWithin } from '../../kit/keeping/type-settings';
import { clearCrossedGroupDirs, flowFinder } from '../../layout/nesting';
import {
  isHorizontalDir,
  newCompoundNode,
  normalizeDirection,
  type CompoundEdge,
  type CompoundNode,
  type Direction,
} from '../../layout/records';
import type { FlowEdge, FlowLayoutModel, FlowNode } from './layout-model';

/** What one build of a drawing follows. */
export interface BuildSettings {
  readonly section: DataMap;
  readonly options: RenderOptions;
  readonly labels: LabelMaker;
  readonly fontSize: number;
  readonly direction: Direction;
  /** The drawing was too wide without it. */
  readonly compact: boolean;
  /** It was too wide even so: labels wrap early. */
  readonly tight: boolean;
  /** The outermost groups stand side by side. */
  readonly hasLanes: boolean;
}

/** The shape of a group is "group". */
export interface NodeDrawing extends PlacedShape {
  readonly node: FlowNode;
  readonly style: CompiledStyle;
  readonly label: LabelLayout;
  /** How far the label lies below the middle. */
  readonly dy: number;
}

export interface EdgeDrawing {
  readonly edge: FlowEdge;
  readonly style: CompiledStyle;
  readonly label: LabelLayout;
  readonly box: CompoundEdge;
}

const largestPicture = 4000;
const imageSide = 80;
const iconSide = 48;
const narrowLabel = 100;
const narrowestLaneTitle = 80;

/** A length of the configuration. */
export const edgeLabelSize = ({ fontSize }: BuildSettings): number => Math.round(fontSize * 0.875);

/** The width at which labels wrap, which is less for `narrow` ones. */
const labelWidth = ({ section }: BuildSettings, narrow: boolean) =>
  Math.min(lengthSetting(section, 'wrappingWidth', 200), narrow ? narrowLabel : Infinity);

/** The space between a group's border and its content. */
const groupInset = (compact: boolean): number => (compact ? 12 : 20);

/** The size of a node's image or icon; nothing for other nodes. */
export function pictureSize({ vertex }: FlowNode) {
  if (!vertex?.img && !vertex?.icon) return undefined;
  const side = vertex.img ? imageSide : iconSide;
  return {
    w: numberWithin(vertex.assetWidth, side, aboveZero, largestPicture),
    h: numberWithin(vertex.assetHeight, side, aboveZero, largestPicture),
  };
}

/** Measures all nodes and makes their boxes for the layout. */
export function measureNodes(
  { nodes, edges }: FlowLayoutModel,
  settings: BuildSettings,
): readonly NodeDrawing[] {
  const places = new Map(nodes.map(({ id }, place) => [id, place]));
  const placeOf = (id = '') => places.get(id) ?? -1;
  const boxes = nodes.map(({ parentId, isGroup, dir }, seq): CompoundNode => {
    const box = newCompoundNode(0, 0, placeOf(parentId));
    return { ...box, isGroup, seq, dir: dir ? normalizeDirection(dir) : undefined };
  });
  clearCrossedGroupDirs(
    boxes,
    edges.map(({ start, end }) => [placeOf(start), placeOf(end)]),
  );
  const flowAround = flowFinder(boxes, settings.direction);
  return nodes.map((node, place) => {
    const box = boxes[place] ?? newCompoundNode(0, 0);
    return measureNode(node, box, flowAround(place), settings);
  });
}

function measureNode(
  node: FlowNode,
  box: CompoundNode,
  flow: Direction,
  settings: BuildSettings,
): NodeDrawing {
  const { labels, fontSize, compact, tight, hasLanes, options } = settings;
  const isSideways = isHorizontalDir(flow);
  const style = compileNodeStyles(node.declarations, fontSize);
  const layOut = (width: number) =>
    labels(node.label, node.isMarkdown, style.fontSize ?? fontSize, width, style.bits);

  if (node.isGroup) {
    const titleWidth = Math.max(narrowestLaneTitle, labelWrapWidth(options) / 2);
    const label = layOut(compact && hasLanes ? titleWidth : unwrappedWidth);
    const inset = groupInset(compact);
    box.padX = inset;
    box.padTop = label.height > 0 ? label.height + 16 : 20;
    box.padBottom = inset;
    box.minW = label.width + 2 * inset - 12;
    box.span = Infinity;
    return { node, style, label, shape: 'group', w: 0, h: 0, dy: 0, box, isSideways };
  }

  const shape = canonicalShape(node.shape);
  const picture = pictureSize(node);
  const hasLabel = picture !== undefined || shapeHasLabel(shape);
  const label = hasLabel ? layOut(labelWidth(settings, tight)) : emptyLabel;
  const size = picture
    ? aroundPicture(picture, label, node.vertex?.pos)
    : shapeSize(shape, label.width, label.height);
  box.w = size.w;
  box.h = size.h;
  if (!picture) box.span = shapeSpan(shape, size.w, size.h, isSideways);
  return { node, style, label, shape, ...size, box, isSideways };
}

/** A picture with its label below it, or above it for `pos` "t". */
function aroundPicture(
  picture: { readonly w: number; readonly h: number },
  label: LabelLayout,
  pos: string | undefined,
) {
  const w = Math.max(picture.w, label.width + 8);
  if (label.height === 0) return { w, h: picture.h, dy: 0 };
  const dy = pos === 't' ? -picture.h / 2 : picture.h / 2;
  return { w, h: picture.h + label.height + 6, dy };
}

/** Measures the edges whose ends are drawn. Those that lead back to their node make its box larger. */
export function measureEdges(
  edges: readonly FlowEdge[],
  nodes: readonly NodeDrawing[],
  settings: BuildSettings,
): readonly EdgeDrawing[] {
  const places = new Map(nodes.map(({ node }, place) => [node.id, place]));
  const wrapWidth = labelWidth(settings, settings.compact);
  const usualSize = edgeLabelSize(settings);
  const drawings: EdgeDrawing[] = [];
  for (const edge of edges) {
    const src = places.get(edge.start) ?? -1;
    const dst = places.get(edge.end) ?? -1;
    const start = nodes[src];
    if (!start || !nodes[dst]) continue;
    const style = compileStyles(edge.declarations, usualSize);
    const size = style.fontSize ?? usualSize;
    const label = settings.labels(edge.label, edge.isMarkdown, size, wrapWidth, style.bits);
    const box = newLabelledEdge(src, dst, label, edge.minlen);
    if (src === dst) addLoopRoom(start.box, box, start.isSideways);
    drawings.push({ edge, style, label, box });
  }
  return drawings;
}
