import { emptyLabel } from '../../kit/drawing/label-types';
import { endsBySide, type SideEnd } from '../../kit/shapes/side-ends';
import type { Attachment } from '../../layout/packing';
import type { CompoundNode, Route } from '../../layout/records';
import { movePoint } from '../../layout/route-points';
import { acrossSide, alongSide, isUpright, outwardOf, type Side } from '../../layout/sides';
import type { Cardinality, EdgeDrawing, NodeDrawing } from './sizes';

const gapOnTop = 24;
const gapOnSide = 20;
/** So much of a side stays free at its corners. */
const freeOfSide = 24;
const stubOnTop = 6;
const stubOnSide = 10;
const mostStub = 0.35;
const leastStub = 4;
const tolerance = 0.5;
/** How near a line may come to a node. */
const clearance = 4;

/** A cardinality in its place. */
export interface PlacedCardinality extends Attachment {
  readonly label: Cardinality['label'];
}

/** An end of a relation with the text that stands beside it, behind the line or before it. */
interface RelationEndPlace extends SideEnd {
  readonly text: Cardinality;
  readonly isAfter: boolean;
}

/** A piece that a line runs straight out of its class. */
interface Stub {
  readonly route: Route;
  readonly isStart: boolean;
  readonly side: Side;
  readonly length: number;
}

/**
 * Spreads the ends that meet on one side of a class so that their texts have room, and returns all texts with their
 * places. Lines with a text leave their class straight.
 */
export function arrangeEnds(
  edges: readonly EdgeDrawing[],
  nodes: readonly NodeDrawing[],
  smallLine: number,
): readonly PlacedCardinality[] {
  const boxes = nodes.map(({ box }) => box);
  const places: PlacedCardinality[] = [];
  const stubs: Stub[] = [];
  const met = new Set<Cardinality>();
  for (const sideEnds of endsBySide(
    edges.map(({ box }) => box),
    boxes,
  )) {
    const node = nodes[sideEnds.node];
    if (!node) continue;
    const { side } = sideEnds;
    const ends = sideEnds.ends.map((end): RelationEndPlace => {
      const { start, end: last } = edges[end.edge] ?? {};
      const text = (end.index === 0 ? start : last) ?? noText;
      const at = end.route[end.index]?.[alongSide(side)] ?? 0;
      const isAfter = isUpright(side) ? end.toward > at : end.toward >= at;
      return { ...end, text, isAfter };
    });
    if (ends.length > 1) spread(ends, side, node, boxes, smallLine);
    for (const { text, route, index, isAfter } of ends) {
      const end = route[index];
      if (!end || text.h === 0) continue;
      met.add(text);
      const place = besideLine(end.x, end.y, side, isAfter, text);
      places.push({ ...place, label: text.label, node: sideEnds.node });
      const length = stubLength(route, index, side, text, smallLine);
      if (length >= leastStub) stubs.push({ route, isStart: index === 0, side, length });
    }
  }
  for (const { box, start, end } of edges) {
    const { src, dst, route } = box;
    const [from] = route;
    const to = route.at(-1);
    if (src === dst || !from || !to || route.length < 2) continue;
    // Edges that are drawn straight don't end on a side.
    if (start.h > 0 && !met.has(start)) {
      places.push({
        ...besideLine(from.x, from.y, 'bottom', true, start),
        label: start.label,
        node: src,
      });
    }
    if (end.h > 0 && !met.has(end)) {
      places.push({ ...besideLine(to.x, to.y, 'top', true, end), label: end.label, node: dst });
    }
  }
  // Routes grow only when all their ends have been looked at.
  for (const stub of stubs) addStub(stub);
  return places;
}

const noText: Cardinality = { label: emptyLabel, w: 0, h: 0 };

function spread(
  ends: readonly RelationEndPlace[],
  side: Side,
  { box, w, h }: NodeDrawing,
  boxes: readonly CompoundNode[],
  smallLine: number,
) {
  const roomFor = ({ text }: RelationEndPlace) =>
    text.h === 0 ? 0 : isUpright(side) ? smallLine + stubOnTop : text.w;
  const gaps = ends.slice(1).map((next, at) => {
    const previous = ends[at];
    const gap = isUpright(side) ? gapOnSide : gapOnTop;
    const before = previous?.isAfter ? roomFor(previous) : 0;
    return gap + before + (next.isAfter ? 0 : roomFor(next));
  });
  const sum = gaps.reduce((total, gap) => total + gap, 0);
  const factor = Math.min(1, ((isUpright(side) ? h : w) - freeOfSide) / sum);
  if (factor <= 0) return;
  let place = box[alongSide(side)] - (factor * sum) / 2;
  for (const [at, end] of ends.entries()) {
    moveEnd(end, side, place, box, boxes);
    place += factor * (gaps[at] ?? 0);
  }
}

/** Moves an end along its side, with the straight run from there to the border of a namespace if nothing is in its way. */
function moveEnd(
  { route, index }: SideEnd,
  side: Side,
  place: number,
  box: CompoundNode,
  boxes: readonly CompoundNode[],
) {
  const [along, across] = [alongSide(side), acrossSide(side)];
  const step = index === 0 ? 1 : -1;
  const run: number[] = [];
  const start = route[index + step]?.[along] ?? NaN;
  for (let at = index + step; ; at += step) {
    const point = route[at];
    if (!point || Math.abs(point[along] - start) >= tolerance) break;
    run.push(at);
    if (!isOnGroupBorder(point[across], side, box, boxes)) continue;
    const from = route[index]?.[across] ?? 0;
    if (
      Math.abs(start - place) < freeOfSide &&
      isFree(side, place, from, point[across], box, boxes)
    ) {
      for (const inner of run) movePoint(route, inner, along, place);
    }
    break;
  }
  movePoint(route, index, along, place);
}

/** Whether a line along the flow meets no node. */
function isFree(
  side: Side,
  place: number,
  from: number,
  to: number,
  end: CompoundNode,
  boxes: readonly CompoundNode[],
): boolean {
  const [low, high] = [Math.min(from, to), Math.max(from, to)];
  const [along, across] = [alongSide(side), acrossSide(side)];
  return !boxes.some((box) => {
    if (box === end || box.isGroup) return false;
    const [width, length] = isUpright(side) ? [box.h, box.w] : [box.w, box.h];
    const isBeside = Math.abs(box[along] - place) >= width / 2 + clearance;
    return !isBeside && box[across] + length / 2 > low && box[across] - length / 2 < high;
  });
}

function isOnGroupBorder(
  across: number,
  side: Side,
  { parent }: CompoundNode,
  boxes: readonly CompoundNode[],
): boolean {
  for (let group = boxes[parent]; group; group = boxes[group.parent]) {
    const [middle, half] = isUpright(side) ? [group.x, group.w / 2] : [group.y, group.h / 2];
    if (Math.abs(Math.abs(across - middle) - half) < tolerance) return true;
  }
  return false;
}

function stubLength(
  route: Route,
  index: number,
  side: Side,
  { w }: Cardinality,
  smallLine: number,
): number {
  const across = acrossSide(side);
  const next = route[index === 0 ? 1 : index - 1];
  const distance = Math.abs((next?.[across] ?? 0) - (route[index]?.[across] ?? 0));
  return Math.min(isUpright(side) ? w + stubOnSide : smallLine + stubOnTop, mostStub * distance);
}

function addStub({ route, isStart, side, length }: Stub) {
  const end = route.at(isStart ? 0 : -1);
  if (!end) return;
  const across = acrossSide(side);
  const point = { ...end, [across]: end[across] + outwardOf(side) * length };
  route.splice(isStart ? 1 : -1, 0, point);
}

/** The place of a text beside a line that meets a side at (x, y). */
export function besideLine(
  x: number,
  y: number,
  side: Side,
  isAfter: boolean,
  { w, h }: Cardinality,
) {
  const aside = isAfter ? 1 : -1;
  return isUpright(side)
    ? { x: x + outwardOf(side) * (5 + w / 2), y: y + aside * (7 + h / 2), w, h }
    : { x: x + aside * (9 + w / 2), y: y + outwardOf(side) * (3 + h / 2), w, h };
}
