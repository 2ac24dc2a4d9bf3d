import { flatOrder } from './flat-order';
import { buildLevels } from './group-levels';
import type { Level, Port } from './group-levels';
import { choosePortSides } from './level-input';
import type { OrderWishes } from './level-input';
import { layOutLevel } from './level-layout';
import type { LayoutMemo } from './level-layout';
import { hintPorts } from './port-hints';
import type {
  CompoundEdge,
  CompoundNode,
  Direction,
  LayoutOptions,
  LayoutSize,
  Route,
} from './records';
import { countRouteCrossings } from './route-crossings';
import { isSame } from './route-points';

/** Larger drawings are laid out once, without a second thought. */
const mostRefinedHops = 400;
const mostRefinedEdges = 500;
/** How far right of its node the label of an edge from a node to itself stands. */
const loopRoom = 28;

/**
 * Lays out a graph whose nodes may lie in groups, and writes all places, the sizes of groups and the routes of edges into
 * its records. Make fresh records for every layout: impossible parents and, beyond a limit, the ends of edges across many
 * borders are changed. Edges from a node to itself get a place for their label but no route.
 */
export function compoundLayout(
  nodes: readonly CompoundNode[],
  edges: readonly CompoundEdge[],
  direction: Direction,
  options: LayoutOptions,
): LayoutSize {
  const plan = buildLevels(nodes, edges, direction);
  const { levels, hops, inwardEdges } = plan;
  choosePortSides(levels);
  for (const edge of edges) edge.route = [];

  const isRefined = hops > 1 && hops <= mostRefinedHops && edges.length <= mostRefinedEdges;
  const hasOneWay = levels.every((level) => level.direction === direction);
  const order = isRefined && hasOneWay ? flatOrder(plan, edges, direction, options) : undefined;
  const memo: LayoutMemo | undefined = isRefined ? new Map() : undefined;
  let size = layOutLevels(levels, options, order, memo);

  const countCrossings = () => countRouteCrossings(nodes, edges, options);
  /** Lays out once more and tells whether that left fewer crossings; if not, all stays as it was. */
  const improves = (crossings: number, wishes?: OrderWishes) => {
    const restore = snapshot(nodes, edges, levels);
    const newSize = layOutLevels(levels, options, wishes, memo);
    const isBetter = countCrossings() < crossings;
    if (isBetter) size = newSize;
    else restore();
    return isBetter;
  };
  const crossings = order ? countCrossings() : 0;
  const isDisappointing = order && crossings > order.crossings * 1.5 + 4;
  if (isRefined && !(isDisappointing && improves(crossings))) {
    let hasNewHints = false;
    for (const level of levels) if (level.group && hintPorts(level)) hasNewHints = true;
    const remaining = hasNewHints ? countCrossings() : 0;
    if (remaining > 0) improves(remaining, order);
  }

  for (const edge of edges) if (edge.src === edge.dst) placeLoopLabel(edge, nodes[edge.src]);
  for (const edge of inwardEdges) drawInward(edge, nodes[edge.src], nodes[edge.dst]);
  return size;
}

/** Moves a finished layout. */
export function translateLayout(
  nodes: readonly CompoundNode[],
  edges: readonly CompoundEdge[],
  dx: number,
  dy: number,
): void {
  for (const node of nodes) {
    node.x += dx;
    node.y += dy;
  }
  for (const edge of edges) {
    edge.route = edge.route.map(({ x, y, axis }) => ({ x: x + dx, y: y + dy, axis }));
    edge.labelX += dx;
    edge.labelY += dy;
  }
}

/** Lays out all levels from the innermost outward, then brings nodes and edges to their places in the drawing. */
function layOutLevels(
  levels: readonly Level[],
  options: LayoutOptions,
  wishes: OrderWishes | undefined,
  memo: LayoutMemo | undefined,
): LayoutSize {
  let size: LayoutSize = { width: 0, height: 0 };
  for (const level of levels.toReversed()) {
    size = layOutLevel(level, options, wishes, memo);
    if (level.group) Object.assign(level.group.node, { w: size.width, h: size.height });
  }
  for (const level of levels) {
    for (const { node, inside } of level.items) {
      node.x += level.x;
      node.y += level.y;
      if (inside) Object.assign(inside, { x: node.x - node.w / 2, y: node.y - node.h / 2 });
    }
  }
  for (const level of levels) {
    for (const { edge, tailPort, headPort, route, labelX, labelY } of level.edges) {
      edge.route = [];
      for (const port of portsFrom(tailPort).reverse()) append(edge.route, port.route, port.level);
      append(edge.route, route, level);
      for (const port of portsFrom(headPort)) append(edge.route, port.route, port.level);
      edge.labelX = labelX + level.x;
      edge.labelY = labelY + level.y;
    }
  }
  return size;
}

/** The ports where an edge passes the borders of groups, from the outermost inward. */
function portsFrom(outermost: Port | undefined): Port[] {
  const ports: Port[] = [];
  for (let port = outermost; port; port = port.innerPort) ports.push(port);
  return ports;
}

/** Continues a route with a piece from one of the levels, without the point that they share. */
function append(route: Route, piece: Route, level: Level) {
  for (const { x, y, axis } of piece) {
    const point = { x: x + level.x, y: y + level.y, axis };
    const last = route.at(-1);
    if (!last || !isSame(point, last)) route.push(point);
  }
}

/** Notes the layout; calling the result brings it back. */
function snapshot(
  nodes: readonly CompoundNode[],
  edges: readonly CompoundEdge[],
  levels: readonly Level[],
): () => void {
  const places = nodes.map(({ x, y, w, h }) => ({ x, y, w, h }));
  const routes = edges.map(({ route, labelX, labelY }) => ({ route, labelX, labelY }));
  const corners = levels.map(({ x, y }) => ({ x, y }));
  const ports = levels.flatMap((level) => level.ports);
  const crossings = ports.map(({ x, y }) => ({ x, y }));
  return () => {
    for (const [at, node] of nodes.entries()) Object.assign(node, places[at]);
    for (const [at, edge] of edges.entries()) Object.assign(edge, routes[at]);
    for (const [at, level] of levels.entries()) Object.assign(level, corners[at]);
    for (const [at, port] of ports.entries()) Object.assign(port, crossings[at]);
  };
}

function placeLoopLabel(edge: CompoundEdge, node: CompoundNode | undefined) {
  if (!node) return;
  edge.route = [];
  edge.labelX = node.x + node.w / 2 + loopRoom + edge.labelW / 2;
  edge.labelY = node.y;
}

/** Between a group and what lies in it: from middle to middle. */
function drawInward(edge: CompoundEdge, tail?: CompoundNode, head?: CompoundNode) {
  if (!tail || !head) return;
  edge.route = [tail, head].map(({ x, y }) => ({ x, y, axis: 0 }));
  edge.labelX = (tail.x + head.x) / 2;
  edge.labelY = (tail.y + head.y) / 2;
}
