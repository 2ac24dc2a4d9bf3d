import type { IconHook } from '../../engine/type-module';
import { drawArrowEdge } from '../../kit/shapes/edge-element';
import { clippedEdges } from '../../kit/shapes/edge-ends-on-shapes';
import { drawEdgeLabel } from '../../kit/shapes/edge-label';
import type { GraphLayers } from '../../kit/shapes/graph-layers';
import { boxSide } from '../../kit/shapes/shape-ends';
import type { FilledBox } from '../../layout/group-ink';
import type { Route } from '../../layout/records';
import type { TransitionItem } from './arrangement';
import type { StateItem } from './sizes';

/** How near a transition may come to the end of a bar. */
const barEnd = 6;
const noteDash = '3 4';

/** Draws all transitions from the outline of one state to that of the other. */
export function drawTransitions(
  layers: GraphLayers,
  transitions: readonly TransitionItem[],
  items: readonly StateItem[],
  filledBoxes: readonly FilledBox[],
  curve: string | undefined,
  icons: IconHook | undefined,
): void {
  const lines = transitions.map(({ edge, box, from, to }) => {
    const { src, dst, route } = box;
    straightenAtBar(route, 0, items[src]);
    straightenAtBar(route, route.length - 3, items[dst]);
    if (from && route.length > 3) route.unshift(...borderPoint(from, route, 0));
    if (to && route.length > 3) route.push(...borderPoint(to, route, route.length - 3));
    return { box, curve, startKind: 'none', endKind: edge.isNote ? 'none' : 'arrow_point' };
  });

  const paths = clippedEdges(lines, items);
  for (const [index, { edge, label, box }] of transitions.entries()) {
    const path = paths[index];
    const { id, isNote } = edge;
    if (path) {
      const look = isNote
        ? { classes: ' dravik-note-edge', dash: noteDash, ink: 'var(--_b)' }
        : { classes: ' dravik-transition' };
      const endKind = isNote ? 'none' : 'arrow_point';
      const parts = { id, path, startKind: 'none', endKind, ...look };
      const { casing, edge: element } = drawArrowEdge(parts, filledBoxes);
      layers.casings += casing;
      layers.edges += element;
    }
    if (label.width > 0)
      layers.labels += drawEdgeLabel(id, label, box.labelX, box.labelY, '', icons);
  }
}

/** A transition meets a bar where it comes from, not in the middle. */
function straightenAtBar(route: Route, index: number, item: StateItem | undefined) {
  if (!item || (item.kind !== 'fork' && item.kind !== 'join')) return;
  const side = boxSide(route, index, item.box);
  const isOnLongSide = side !== -1 && item.isSideways === (side === 1 || side === 3);
  if (!isOnLongSide) return;
  const [axis, middle, length] = item.isSideways
    ? [1, item.box.y, item.h]
    : [0, item.box.x, item.w];
  const next = route[(index === 0 ? 3 : index - 3) + axis] ?? middle;
  const reach = length / 2 - barEnd;
  route[index + axis] = Math.max(middle - reach, Math.min(middle + reach, next));
}

/** Where a transition from or to a composite state meets its border from inside: where its flow begins or ends. */
function borderPoint({ box, titleHeight }: StateItem, route: Route, index: number): Route {
  const isStart = index === 0;
  const [x = 0, y = 0] = route.slice(index, index + 2);
  const { dir = 'TB' } = box;
  if (dir === 'LR' || dir === 'RL') {
    const isLeft = (dir === 'LR') === isStart;
    return [box.x + (isLeft ? -box.w : box.w) / 2, y, 1];
  }
  const isTop = (dir === 'TB') === isStart;
  return [x, isTop ? box.y - box.h / 2 + titleHeight : box.y + box.h / 2, 0];
}
