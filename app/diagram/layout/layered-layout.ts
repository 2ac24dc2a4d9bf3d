import { assignCoordinates } from './coordinates';
import { cutEdges } from './cut-edges';
import { refineEdgeEnds, spreadEdgeEnds } from './edge-ends';
import { jogsOf, writeRoute, writeStraightRoute } from './edge-routes';
import type { Chain, LayerGraph, LayerNode } from './layer-graph';
import { straightenPassages, straightenPastLabels } from './passages';
import { orderRanks } from './rank-order';
import { spaceRanks } from './rank-spacing';
import type { Band } from './rank-spacing';
import { assignRanks, breakCycles, rankScale } from './ranks';
import { NodeKind } from './records';
import type { LayoutEdge, LayoutNode, LayoutOptions, LayoutSize } from './records';
import { alignPortNodes, nudgeLoneEnds, snapVertical, straightenChains } from './straightening';

interface LayeredSize extends LayoutSize {
  /** With `orderOnly`: how often edges cross, and how often they did in the order of declaration. */
  readonly crossings?: number;
  readonly declared?: number;
}

/**
 * Lays a graph out in ranks from top to bottom and writes the places into its records. No edge may join a node to itself.
 * With `orderOnly`, only the nodes' `x` and `rank` are written, and the edges' points as rank, x, rank, x, … from above.
 */
export function layeredLayout(
  nodes: readonly LayoutNode[],
  edges: readonly LayoutEdge[],
  options: LayoutOptions,
): LayeredSize {
  const [first] = nodes;
  if (!first) return { width: 0, height: 0 };
  if (nodes.length === 1 && first.kind === NodeKind.real) {
    Object.assign(first, { rank: 0, x: first.w / 2, y: first.h / 2 });
    return { width: first.w, height: first.h };
  }

  const scale = rankScale(edges);
  breakCycles(nodes, edges);
  assignRanks(nodes, edges, scale);
  const spreads =
    !options.orderOnly && nodes.some(({ kind, span }) => kind === NodeKind.real && span > 0);
  const graph = cutEdges(nodes, edges, scale, spreads, options.groups);
  const order = orderRanks(graph, options.groups?.parent);
  if (options.orderOnly) {
    assignCoordinates(graph, options);
    writeOrder(nodes, edges, graph);
    return { width: 0, height: 0, ...order };
  }

  if (spreads) spreadEdgeEnds(graph);
  assignCoordinates(graph, options);
  if (spreads) {
    straightenChains(graph, options);
    refineEdgeEnds(graph);
    snapVertical(graph, options);
    nudgeLoneEnds(graph);
    writeOffsets(graph.chains);
  }
  alignPortNodes(graph);

  const isStep = options.tracks === true;
  const passed = new Set<LayerNode>();
  if (!isStep) straightenPassages(graph, options.apart ? 0 : options.edgeSep, passed);
  const width = moveToOrigin(graph.nodes);
  const hasJogs = isStep || (spreads && !options.straight);
  const jogs = hasJogs ? jogsOf(graph.chains, passed, isStep) : undefined;
  const bands = spaceRanks(graph, jogs && [...jogs.values()].flat(), options, scale);
  const height = stackNodes(bands, spreads);
  if (!isStep) {
    // Edges with a level stay on the way for which it was found.
    const hasLevel = (chain: Chain) => jogs?.get(chain)?.some(({ track }) => track >= 0);
    const free = graph.chains.filter((chain) => !hasLevel(chain));
    straightenPastLabels({ ...graph, chains: free }, options.edgeSep, passed);
  }

  for (const [at, node] of nodes.entries()) {
    const placed = graph.nodes[at];
    if (placed) Object.assign(node, { x: placed.x, y: placed.y });
  }
  const ground = { bands, passed, jogs: jogs ?? new Map(), isStep };
  for (const chain of graph.chains) writeRoute(chain, ground);
  for (const edge of graph.skipped) writeStraightRoute(edge, nodes);
  return { width, height };
}

/** Moves the drawing to x = 0 and returns its width. */
function moveToOrigin(nodes: readonly LayerNode[]): number {
  let left = Infinity;
  let right = -Infinity;
  for (const { x, w } of nodes) {
    left = Math.min(left, x - w / 2);
    right = Math.max(right, x + w / 2);
  }
  for (const node of nodes) node.x -= left;
  return right - left;
}

/**
 * Gives every node its height in its rank and returns that of the drawing. With `hugsEdges`, the first boxes of a graph
 * stand at the bottom of their rank and the last ones at the top.
 */
function stackNodes(bands: readonly Band[], hugsEdges: boolean): number {
  for (const { nodes, top, height } of bands) {
    const boxes = nodes.filter(({ kind }) => kind === NodeKind.real);
    const arrive = boxes.some(({ above }) => above.ends.length > 0);
    const leave = boxes.some(({ below }) => below.ends.length > 0);
    const side = !hugsEdges || arrive === leave ? 0 : leave ? 1 : -1;
    for (const node of nodes) {
      const shift = node.kind === NodeKind.real ? (side * (height - node.h)) / 2 : 0;
      node.y = top + height / 2 + shift;
    }
  }
  const last = bands.at(-1);
  return last ? last.top + last.height : 0;
}

function writeOffsets(chains: readonly Chain[]) {
  for (const { edge, top, bottom } of chains) {
    const [tail, head] = edge.reversed ? [bottom, top] : [top, bottom];
    edge.tailDx = tail.offset;
    edge.headDx = head.offset;
  }
}

function writeOrder(
  nodes: readonly LayoutNode[],
  edges: readonly LayoutEdge[],
  { nodes: placed, chains }: LayerGraph,
) {
  for (const [at, node] of nodes.entries()) node.x = placed[at]?.x ?? 0;
  const dummiesOf = new Map(chains.map(({ edge, dummies }) => [edge, dummies]));
  for (const edge of edges) {
    const ends = [nodes[edge.tail], nodes[edge.head]];
    const [upper, lower] = edge.reversed ? ends.reverse() : ends;
    if (!upper || !lower) continue;
    const stops = [upper, ...(dummiesOf.get(edge) ?? []), lower];
    edge.points = stops.flatMap(({ rank, x }) => [rank, x]);
  }
}
