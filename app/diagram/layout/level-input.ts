import type { Item, Level, Port } from './group-levels';
import { breakCycles } from './ranks';
import { NodeKind, isHorizontalDir, newLayoutEdge, newLayoutNode } from './records';
import type { Direction, LayoutEdge, LayoutNode } from './records';
import { oppositeSide, outwardOf, type Side } from './sides';

/** Where items and ports want to stand across the flow; NaN for no wish. */
export interface OrderWishes {
  readonly keyOf: (item: Item) => number;
  readonly hintOf: (port: Port) => number;
}

/** A level as a graph that runs from top to bottom. */
export interface LevelInput {
  /** The level's items in their order, then its ports on the sides where the flow enters and leaves. */
  readonly nodes: readonly LayoutNode[];
  /** The level's edges in their order, then those to the ports. */
  readonly edges: readonly LayoutEdge[];
}

const exitSides = { TB: 'bottom', RL: 'left', BT: 'top', LR: 'right' } as const;

/** The side of a box where the flow leaves it, and where it enters. */
export const exitSide = (direction: Direction): Side => exitSides[direction];
export const entrySide = (direction: Direction): Side => oppositeSide(exitSides[direction]);

/** Whether the flow enters or leaves a box there. */
export const isFlowSide = (side: Side, direction: Direction): boolean =>
  side === entrySide(direction) || side === exitSide(direction);

/** Decides on which side of their groups edges cross the borders; levels come from outside. */
export function choosePortSides(levels: readonly Level[]): void {
  for (const { items, edges, ports, direction } of levels) {
    for (const { innerPort, side } of ports) if (innerPort) innerPort.side = side;
    if (!edges.some(({ tailPort, headPort }) => tailPort ?? headPort)) continue;
    const places = placesOf(items);
    const flow = edges.map(({ tail, head }) =>
      newLayoutEdge(places.get(tail) ?? 0, places.get(head) ?? 0),
    );
    const nodes = items.map(() => newLayoutNode(0, 0));
    breakCycles(nodes, flow);
    for (const [at, { tailPort, headPort }] of edges.entries()) {
      const isReversed = flow[at]?.reversed;
      if (tailPort) tailPort.side = (isReversed ? entrySide : exitSide)(direction);
      if (headPort) headPort.side = (isReversed ? exitSide : entrySide)(direction);
    }
  }
}

/** The graph of a level whose groups have their sizes. */
export function levelInput(level: Level, wishes: OrderWishes | undefined): LevelInput {
  const { items, ports, direction } = level;
  const isSideways = isHorizontalDir(direction);
  const places = placesOf(items);
  const nodes = items.map((item) => {
    const { w, h, isGroup, padX, span } = item.node;
    const node = isSideways ? newLayoutNode(h, w) : newLayoutNode(w, h);
    node.span = isGroup ? Math.min(span, node.w - 2 * padX) : span;
    node.key = wishes?.keyOf(item) ?? NaN;
    return node;
  });

  const edges = level.edges.map(({ edge, tail, head, tailPort, headPort }) => {
    const { minlen, labelW, labelH } = edge;
    const label = isSideways ? ([labelH, labelW] as const) : ([labelW, labelH] as const);
    const flow = newLayoutEdge(places.get(tail) ?? 0, places.get(head) ?? 0, minlen, ...label);
    if (tailPort) fixTail(flow, offsetOf(tailPort, tail, isSideways));
    if (headPort) fixHead(flow, offsetOf(headPort, head, isSideways));
    return flow;
  });

  for (const port of ports) {
    const { inner, innerPort, isLeaving, side } = port;
    const innerPlace = places.get(inner) ?? 0;
    if (!isFlowSide(side, direction)) {
      const node = nodes[innerPlace];
      if (node) node.pin = outwardOf(side);
      continue;
    }
    const isEntry = side === entrySide(direction);
    const node = newLayoutNode(0, 0, isEntry ? NodeKind.topPort : NodeKind.bottomPort);
    node.hint = Number.isNaN(port.hint) && wishes ? wishes.hintOf(port) : port.hint;
    node.key = wishes?.keyOf(port.farEnd) ?? NaN;
    const place = nodes.push(node) - 1;
    const flow = isLeaving ? newLayoutEdge(innerPlace, place) : newLayoutEdge(place, innerPlace);
    if (innerPort) {
      const offset = offsetOf(innerPort, inner, isSideways);
      if (isLeaving) fixTail(flow, offset);
      else fixHead(flow, offset);
    }
    edges.push(flow);
  }
  return { nodes, edges };
}

const placesOf = (items: readonly Item[]) => new Map(items.map((item, place) => [item, place]));

/** How far a port lies from the middle of its group, across the flow of the level around the group. */
const offsetOf = ({ x, y }: Port, { node }: Item, isSideways: boolean) =>
  isSideways ? y - node.h / 2 : x - node.w / 2;

const fixTail = (edge: LayoutEdge, tailDx: number) =>
  Object.assign(edge, { tailDx, tailFixed: true });

const fixHead = (edge: LayoutEdge, headDx: number) =>
  Object.assign(edge, { headDx, headFixed: true });
