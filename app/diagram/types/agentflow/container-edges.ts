import { clipToShape } from '../../kit/shapes/shape-ends';
import { edgePath } from '../../layout/edge-path';
import { arrowInset } from '../../layout/markers';
import type { CompoundNode, Direction, MarkedPath, Route, Side } from '../../layout/records';
import { segmentEntry } from '../../layout/segment-entry';
import type { EdgeDrawing, NodeDrawing } from '../flowchart/sizes';

/** Beyond so many pairs of such edges and nodes, nobody looks what stands in their way. */
const mostLooks = 2_000_000;
const clearance = 1;
/** For the arrow, and the air around a label. */
const labelRoom = 28;

/** An edge between a flow and something inside it. The layout knows nothing of it. */
export interface ContainerEdge {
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

const downstream: Readonly<Record<Direction, Side>> = { TB: 2, RL: 3, BT: 0, LR: 1 };
const sides: readonly Side[] = [0, 1, 2, 3];
const turned = (side: Side, quarters: number): Side => sides[(side + quarters) % 4] ?? 0;

/** The side on which an edge leaves or enters its flow, whose inside runs in that direction. */
const usualSide = ({ leadsOut }: ContainerEdge, direction: Direction): Side =>
  turned(downstream[direction], leadsOut ? 0 : 2);

/** Makes a flow larger, before the layout, by the label of an edge that will stand between its border and its content. */
export function addLabelRoom(edge: ContainerEdge, flow: CompoundNode, direction: Direction): void {
  const { labelW, labelH } = edge.drawing.box;
  if (labelH === 0) return;
  const side = usualSide(edge, direction);
  if (side === 0) flow.padTop += labelH + labelRoom;
  else if (side === 2) flow.padBottom = Math.max(flow.padBottom, labelH + labelRoom);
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
    const route = straightRoute(node.box, around, side);
    clipToShape(route, 0, node, node.box);
    const [x = 0, y = 0, , borderX = 0, borderY = 0] = route;
    drawing.box.labelX = (x + borderX) / 2;
    drawing.box.labelY = (y + borderY) / 2;
    const directed = leadsOut ? route : [...route.slice(3), ...route.slice(0, 3)];
    return edgePath(directed, 'linear', 0, arrowInset(drawing.edge.endKind));
  });
}

/** From the middle of a node's side to the same side of the flow. */
function straightRoute(node: CompoundNode, flow: CompoundNode, side: Side): Route {
  const sign = side === 0 || side === 3 ? -1 : 1;
  if (side === 0 || side === 2) {
    return [node.x, node.y + (sign * node.h) / 2, 0, node.x, flow.y + (sign * flow.h) / 2, 0];
  }
  return [node.x + (sign * node.w) / 2, node.y, 1, flow.x + (sign * flow.w) / 2, node.y, 1];
}

function isClear(route: Route, node: NodeDrawing, nodes: readonly NodeDrawing[]): boolean {
  const [x = 0, y = 0, , borderX = 0, borderY = 0] = route;
  return nodes.every((other) => {
    const { isGroup, x: middleX, y: middleY, w, h } = other.box;
    if (isGroup || other === node) return true;
    const grown = { x: middleX, y: middleY, w: w + 2 * clearance, h: h + 2 * clearance };
    return segmentEntry(grown, { x, y }, { x: borderX, y: borderY }) > 1;
  });
}
