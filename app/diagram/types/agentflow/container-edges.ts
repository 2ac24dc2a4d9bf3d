import { endOnShape } from '../../kit/shapes/shape-ends';
import { edgePath } from '../../layout/edge-path';
import { entrySide, exitSide } from '../../layout/level-input';
import { arrowInset } from '../../layout/markers';
import type { CompoundNode, Direction, MarkedPath } from '../../layout/records';
import type { RoutePoint } from '../../layout/route-points';
import { segmentEntry } from '../../layout/segment-entry';
import { acrossSide, isUpright, outwardOf, sides, type Side } from '../../layout/sides';
import type { EdgeDrawing, NodeDrawing } from '../flowchart/sizes';

/** Beyond so many pairs of such edges and nodes, nobody looks what stands in their way. */
const mostLooks = 2_000_000;
const clearance = 1;
/** For the arrow, and the air around a label. */
const labelRoom = 28;

/** An edge between a flow and something inside it. The layout knows nothing of it. */
interface ContainerEdge {
  readonly drawing: EdgeDrawing;
  readonly flow: number;
  readonly inner: number;
  readonly leadsOut: boolean;
}

export function findContainerEdges(
  edges: readonly EdgeDrawing[],
  nodes: readonly NodeDrawing[],
): readonly ContainerEdge[] {
  const holds = (flow: number, node: number) => {
    let at = nodes[node]?.box.parent ?? -1;
    for (let steps = 0; at >= 0 && at !== flow && steps < nodes.length; steps++) {
      at = nodes[at]?.box.parent ?? -1;
    }
    return at === flow;
  };
  return edges.flatMap((drawing): readonly ContainerEdge[] => {
    const { src, dst } = drawing.box;
    if (holds(dst, src)) return [{ drawing, flow: dst, inner: src, leadsOut: true }];
    return holds(src, dst) ? [{ drawing, flow: src, inner: dst, leadsOut: false }] : [];
  });
}

const turned = (side: Side, quarters: number): Side =>
  sides[(sides.indexOf(side) + quarters) % sides.length] ?? side;

/** The side on which an edge leaves or enters its flow, whose inside runs in that direction. */
const usualSide = ({ leadsOut }: ContainerEdge, direction: Direction): Side =>
  (leadsOut ? exitSide : entrySide)(direction);

/** Makes a flow larger, before the layout, by the label of an edge that will stand between its border and its content. */
export function addLabelRoom(edge: ContainerEdge, flow: CompoundNode, direction: Direction): void {
  const { labelW, labelH } = edge.drawing.box;
  if (labelH === 0) return;
  const side = usualSide(edge, direction);
  if (side === 'top') flow.padTop += labelH + labelRoom;
  else if (side === 'bottom') flow.padBottom = Math.max(flow.padBottom, labelH + labelRoom);
  else flow.padX = Math.max(flow.padX, labelW + labelRoom);
}

/**
 * The paths straight between a node and the border of its flow: with the direction of the flow, or where nothing stands in
 * the way. Labels get their place in the middle.
 */
export function containerPaths(
  edges: readonly ContainerEdge[],
  nodes: readonly NodeDrawing[],
  directionIn: (flow: number) => Direction,
): readonly (MarkedPath | undefined)[] {
  const looksAhead = edges.length * nodes.length < mostLooks;
  return edges.map((edge) => {
    const { drawing, flow, inner, leadsOut } = edge;
    const around = nodes[flow]?.box;
    const node = nodes[inner];
    if (!around || !node) return undefined;
    const first = usualSide(edge, directionIn(flow));
    const tries = [first, turned(first, 1), turned(first, 3), turned(first, 2)];
    const isFree = (side: Side) => isClear(straightRoute(node.box, around, side), node, nodes);
    const side = (looksAhead ? tries.find(isFree) : undefined) ?? first;
    const [middle, border] = straightRoute(node.box, around, side);
    const end = endOnShape(middle, node, node.box);
    drawing.box.labelX = (end.x + border.x) / 2;
    drawing.box.labelY = (end.y + border.y) / 2;
    return edgePath(
      leadsOut ? [end, border] : [border, end],
      'linear',
      0,
      arrowInset(drawing.edge.endKind),
    );
  });
}

/** From the middle of a node's side to the same side of the flow. */
function straightRoute(node: CompoundNode, flow: CompoundNode, side: Side): StraightRoute {
  const across = acrossSide(side);
  const [size, axis] = isUpright(side) ? (['w', 1] as const) : (['h', 0] as const);
  const endAt = (box: CompoundNode): RoutePoint => ({
    x: node.x,
    y: node.y,
    axis,
    [across]: box[across] + (outwardOf(side) * box[size]) / 2,
  });
  return [endAt(node), endAt(flow)];
}

type StraightRoute = readonly [RoutePoint, RoutePoint];

function isClear([from, to]: StraightRoute, node: NodeDrawing, nodes: readonly NodeDrawing[]) {
  return nodes.every((other) => {
    const { isGroup, x: middleX, y: middleY, w, h } = other.box;
    if (isGroup || other === node) return true;
    const grown = { x: middleX, y: middleY, w: w + 2 * clearance, h: h + 2 * clearance };
    return segmentEntry(grown, from, to) > 1;
  });
}
