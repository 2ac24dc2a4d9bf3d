import type { IconHook } from '../../engine/type-module';
import { drawArrowEdge } from '../../kit/shapes/edge-element';
import { clippedEdges } from '../../kit/shapes/edge-ends-on-shapes';
import { drawEdgeLabel } from '../../kit/shapes/edge-label';
import type { GraphLayers } from '../../kit/shapes/graph-layers';
import { boxSide } from '../../kit/shapes/shape-ends';
import type { FilledBox } from '../../layout/group-ink';
import type { Route } from '../../layout/records';
import { movePoint, type RoutePoint } from '../../layout/route-points';
import { isUpright } from '../../layout/sides';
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
    straightenAtBar(route, route.length - 1, items[dst]);
    const [first] = route;
    const last = route.at(-1);
    if (first && last && route.length > 1) {
      if (from) route.unshift(borderPoint(from, first, true));
      if (to) route.push(borderPoint(to, last, false));
    }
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
  const side = boxSide(route[index], item.box);
  const isOnLongSide = side && item.isSideways === isUpright(side);
  if (!isOnLongSide) return;
  const [along, length] = item.isSideways ? (['y', item.h] as const) : (['x', item.w] as const);
  const middle = item.box[along];
  const next = route[index === 0 ? 1 : index - 1]?.[along] ?? middle;
  const reach = length / 2 - barEnd;
  movePoint(route, index, along, Math.max(middle - reach, Math.min(middle + reach, next)));
}

/** Where a transition from or to a composite state meets its border from inside: where its flow begins or ends. */
function borderPoint(
  { box, titleHeight }: StateItem,
  { x, y }: RoutePoint,
  isStart: boolean,
): RoutePoint {
  const { dir = 'TB' } = box;
  if (dir === 'LR' || dir === 'RL') {
    const isLeft = (dir === 'LR') === isStart;
    return { x: box.x + (isLeft ? -box.w : box.w) / 2, y, axis: 1 };
  }
  const isTop = (dir === 'TB') === isStart;
  return { x, y: isTop ? box.y - box.h / 2 + titleHeight : box.y + box.h / 2, axis: 0 };
}
