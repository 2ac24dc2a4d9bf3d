import type { LabelLayout } from '../../kit/drawing/label-types';
import { newLabelledEdge } from '../../kit/shapes/edge-label';
import { loopGap } from '../../kit/shapes/loop-room';
import { newCompoundNode, type CompoundEdge } from '../../layout/records';
import type { StateEdge, StateGraph } from './graph';
import { helperItem, layOutTransition, type BuildSettings, type StateItem } from './sizes';

/** A transition or the line of a note. */
export interface TransitionItem {
  readonly edge: StateEdge;
  readonly label: LabelLayout;
  readonly box: CompoundEdge;
  /** The composite state at whose border it begins or ends, seen from inside. */
  readonly from?: StateItem | undefined;
  readonly to?: StateItem | undefined;
}

const loopStep = 8;

/**
 * Makes the layout's edges and what it needs besides the states: room for loops, a common place for a state and its notes,
 * and anchors for transitions between a composite state and what lies in it.
 */
export function arrange(
  { edges }: StateGraph,
  items: StateItem[],
  settings: BuildSettings,
): readonly TransitionItem[] {
  const order = new Map<StateItem, number>();
  for (const { src, dst, isNote } of edges) {
    if (isNote) continue;
    for (const item of [items[src], items[dst]]) {
      if (item && !order.has(item)) order.set(item, order.size);
    }
  }

  const transitions = edges.map((edge): TransitionItem => {
    const label = layOutTransition(edge.label, settings);
    const { src, dst } = edge;
    const box = newLabelledEdge(src, dst, label);
    const [start, end] = [items[src], items[dst]];
    if (src !== dst && start && holds(items, src, dst)) {
      box.src = addAnchor(items, src, start, order, -1);
      return { edge, label, box, from: start };
    }
    if (src !== dst && end && holds(items, dst, src)) {
      box.dst = addAnchor(items, dst, end, order, Infinity);
      return { edge, label, box, to: end };
    }
    return { edge, label, box };
  });
  makeAsides(transitions, items, order);
  setOrder(items, order);
  return transitions;
}

function holds(items: readonly StateItem[], group: number, inner: number): boolean {
  let at = items[inner]?.box.parent ?? -1;
  while (at >= 0 && at !== group) at = items[at]?.box.parent ?? -1;
  return at === group;
}

function addAnchor(
  items: StateItem[],
  group: number,
  { box }: StateItem,
  order: Map<StateItem, number>,
  place: number,
): number {
  const anchor = helperItem(
    'anchor',
    newCompoundNode(0, 0, group),
    box.dir === 'LR' || box.dir === 'RL',
  );
  order.set(anchor, place);
  return items.push(anchor) - 1;
}

/** Loops make a state's own box larger; composite states and those with notes get a group of their own around them. */
function makeAsides(
  transitions: readonly TransitionItem[],
  items: StateItem[],
  order: Map<StateItem, number>,
) {
  const loops = new Map<number, CompoundEdge[]>();
  const withNotes = new Set<number>();
  for (const { edge, box } of transitions) {
    const { src, dst, isNote } = edge;
    if (isNote) withNotes.add(items[src]?.kind === 'note' ? dst : src);
    if (isNote || src !== dst) continue;
    const own = loops.get(src);
    if (own) own.push(box);
    else loops.set(src, [box]);
  }
  for (const index of new Set([...loops.keys(), ...withNotes])) {
    const item = items[index];
    if (!item) continue;
    const room = roomForLoops(item, loops.get(index) ?? []);
    if (room === 0 && !withNotes.has(index)) continue;
    const { box, isSideways } = item;
    const aside = newCompoundNode(0, 0, box.parent);
    aside.isGroup = true;
    aside.dir = isSideways ? 'TB' : 'LR';
    aside.padX = isSideways ? 0 : room;
    aside.padTop = aside.padBottom = isSideways ? room : 0;
    const helper = helperItem('aside', aside, isSideways);
    const place = order.get(item);
    if (place !== undefined) order.set(helper, place);
    box.parent = items.push(helper) - 1;
  }
  for (const item of items) {
    const about = item.kind === 'note' ? items[item.node?.about ?? -1] : undefined;
    if (about) item.box.parent = about.box.parent;
  }
}

/** Returns the room that is left to make around a composite state. */
function roomForLoops({ box, isSideways }: StateItem, loops: readonly CompoundEdge[]): number {
  if (loops.length === 0) return 0;
  const reach = loopGap + loopStep * (loops.length - 1);
  const widest = loops.reduce((most, { labelW }) => Math.max(most, labelW), 0);
  const height = loops.reduce((sum, { labelH }) => sum + labelH, 0);
  const room = reach + (isSideways ? height && height + 4 : widest && widest + 4);
  if (box.isGroup) return room;
  if (isSideways) {
    box.h += 2 * room;
    box.w = Math.max(box.w, widest);
  } else {
    box.w += 2 * room;
    box.h = Math.max(box.h, height);
  }
  return 0;
}

/** Tells the layout in which order siblings come: starts first, then as transitions mention them. */
function setOrder(items: readonly StateItem[], order: ReadonlyMap<StateItem, number>) {
  const children = new Map<number, number[]>();
  for (const [index, { box }] of items.entries()) {
    const siblings = children.get(box.parent);
    if (siblings) siblings.push(index);
    else children.set(box.parent, [index]);
  }
  const rankOf = (index: number) => {
    const item = items[index];
    return item?.kind === 'start' ? -2 : ((item && order.get(item)) ?? Infinity);
  };
  const sorted = (parent: number) =>
    (children.get(parent) ?? []).toSorted((one, other) => {
      const [first, second] = [rankOf(one), rankOf(other)];
      return first === second ? one - other : first - second;
    });
  let seq = 0;
  const waiting = sorted(-1).reverse();
  for (let index = waiting.pop(); index !== undefined; index = waiting.pop()) {
    const item = items[index];
    if (item) item.box.seq = seq++;
    waiting.push(...sorted(index).reverse());
  }
}
