import { wantedStep } from './edge-ends';
import type { Level, Port } from './group-levels';
import { layeredLayout } from './layered-layout';
import { isFlowSide, levelInput } from './level-input';
import type { LevelInput, OrderWishes } from './level-input';
import { isHorizontalDir } from './records';
import type { LayoutEdge, LayoutOptions, LayoutSize, Route } from './records';
import { isUpright, outwardOf } from './sides';

interface Layout extends LevelInput {
  readonly size: LayoutSize;
  /** What went into it. */
  readonly numbers: readonly number[];
}

/** The layouts that each level had so far. */
export type LayoutMemo = Map<Level, readonly Layout[]>;

/**
 * Lays out one level whose groups have their sizes, and sizes its own group. All places are counted from the level's left
 * upper corner. Returns the size of the level.
 */
export function layOutLevel(
  level: Level,
  options: LayoutOptions,
  wishes: OrderWishes | undefined,
  memo: LayoutMemo | undefined,
): LayoutSize {
  const { nodes, edges, size } = remembered(level, levelInput(level, wishes), options, memo);
  const frame = frameOf(level, size);

  for (const [at, { node }] of level.items.entries()) {
    const placed = nodes[at];
    if (placed) [node.x, node.y] = frame.place(placed.x, placed.y);
  }
  for (const [at, levelEdge] of level.edges.entries()) {
    const flow = edges[at];
    if (!flow) continue;
    levelEdge.route = frame.routeOf(flow);
    [levelEdge.labelX, levelEdge.labelY] = frame.place(flow.labelX, flow.labelY);
  }

  const flowPorts = level.ports.filter(({ side }) => isFlowSide(side, level.direction));
  for (const [at, port] of flowPorts.entries()) {
    const flow = edges[level.edges.length + at];
    const node = nodes[level.items.length + at];
    if (!flow || !node) continue;
    const end = frame.place(node.x, node.y);
    leadToBorder(port, frame.routeOf(flow), end, frame);
  }
  const acrossPorts = level.ports.filter(({ side }) => !isFlowSide(side, level.direction));
  for (const [port, offset] of spreadAcross(acrossPorts)) {
    const start = startInside(port, offset);
    const [x, y] = start;
    leadToBorder(port, [{ x, y, axis: axisOf(port) }], start, frame);
  }
  return frame.size;
}

function remembered(
  level: Level,
  input: LevelInput,
  options: LayoutOptions,
  memo: LayoutMemo | undefined,
): Layout {
  const numbers = memo ? numbersIn(input) : [];
  const layouts = memo?.get(level) ?? [];
  const known = layouts.find((layout) => isSameList(layout.numbers, numbers));
  if (known) return known;
  const layout = { ...input, numbers, size: layeredLayout(input.nodes, input.edges, options) };
  memo?.set(level, [...layouts, layout]);
  return layout;
}

/** All on which a layout depends. */
function numbersIn({ nodes, edges }: LevelInput): readonly number[] {
  const numbers: number[] = [];
  for (const { w, h, kind, pin, hint, key, span } of nodes) {
    numbers.push(w, h, kind, pin, hint, key, span);
  }
  for (const {
    tail,
    head,
    minlen,
    labelW,
    labelH,
    tailDx,
    headDx,
    tailFixed,
    headFixed,
  } of edges) {
    numbers.push(tail, head, minlen, labelW, labelH, tailDx, headDx);
    numbers.push(Number(tailFixed), Number(headFixed));
  }
  return numbers;
}

const isSameList = (one: readonly number[], other: readonly number[]) =>
  one.length === other.length && one.every((value, at) => Object.is(value, other[at]));

type Place = [x: number, y: number];

/** The way from a layout, which runs from top to bottom, to the level in its own direction. */
interface Frame {
  readonly size: LayoutSize;
  place(x: number, y: number): Place;
  routeOf(edge: LayoutEdge): Route;
}

const noPadding = { padX: 0, padTop: 0, padBottom: 0, minW: 0 };

function frameOf({ direction, group }: Level, { width: across, height: along }: LayoutSize): Frame {
  const isSideways = isHorizontalDir(direction);
  const [contentWidth, contentHeight] = isSideways ? [along, across] : [across, along];
  const { padX, padTop, padBottom, minW } = group?.node ?? noPadding;
  const width = Math.max(contentWidth + 2 * padX, minW);
  const left = (width - contentWidth) / 2;
  const isBackward = direction === 'BT' || direction === 'RL';

  const place = (x: number, y: number): Place => {
    const flow = isBackward ? along - y : y;
    return isSideways ? [left + flow, padTop + x] : [left + x, padTop + flow];
  };
  const routeOf = ({ points }: LayoutEdge) => {
    const route: Route = [];
    for (let at = 0; at + 1 < points.length; at += 2) {
      const [x, y] = place(points[at] ?? 0, points[at + 1] ?? 0);
      route.push({ x, y, axis: isSideways ? 1 : 0 });
    }
    return route;
  };
  return { size: { width, height: contentHeight + padTop + padBottom }, place, routeOf };
}

/** The axis along which an edge passes the border there. */
const axisOf = ({ side }: Port) => (isUpright(side) ? 1 : 0);

/** Ends the piece of an edge inside its group on the border, straight beyond `end`. */
function leadToBorder(port: Port, inside: Route, [x, y]: Place, { size }: Frame) {
  port.x = port.side === 'left' ? 0 : port.side === 'right' ? size.width : x;
  port.y = port.side === 'top' ? 0 : port.side === 'bottom' ? size.height : y;
  const border = { x: port.x, y: port.y, axis: axisOf(port) };
  port.route = port.isLeaving ? [...inside, border] : [border, ...inside];
}

/**
 * How far from the middle of their node's side edges begin that leave their group across the flow: apart from each other, in
 * the order of their hints.
 */
function spreadAcross(ports: readonly Port[]): ReadonlyMap<Port, number> {
  const sides = new Map<string, Port[]>();
  for (const port of ports) {
    const key = `${port.inner.index} ${port.side}`;
    const known = sides.get(key);
    if (known) known.push(port);
    else sides.set(key, [port]);
  }
  const offsets = new Map<Port, number>();
  for (const sharing of sides.values()) {
    const [first] = sharing;
    if (!first) continue;
    const { w, h } = first.inner.node;
    const length = isUpright(first.side) ? h : w;
    const step = Math.min(wantedStep, length / 2 / (sharing.length - 1));
    sharing.sort((one, other) => one.hint - other.hint || 0);
    for (const [at, port] of sharing.entries()) {
      offsets.set(port, sharing.length > 1 ? (at - (sharing.length - 1) / 2) * step : 0);
    }
  }
  return offsets;
}

/** Where an edge begins that leaves its group across the flow. */
function startInside({ inner: { node }, innerPort, side }: Port, offset: number): Place {
  if (innerPort) return [node.x - node.w / 2 + innerPort.x, node.y - node.h / 2 + innerPort.y];
  const out = outwardOf(side) / 2;
  return isUpright(side)
    ? [node.x + out * node.w, node.y + offset]
    : [node.x + offset, node.y + out * node.h];
}
