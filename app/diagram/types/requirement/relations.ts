import { svgNum } from '../../engine/svg-text';
import { edgeElement } from '../../kit/shapes/edge-element';
import { clippedEdges, type PlacedShape } from '../../kit/shapes/edge-ends-on-shapes';
import { edgePath } from '../../layout/edge-path';
import { markerLine, markerPath } from '../../layout/marker-geometry';
import type { CompoundEdge, MarkedPath } from '../../layout/records';

const containsRadius = 6;
/** How long a line runs straight into its box, with an arrow and without. */
const arrowRun = 13;
const bareRun = 6;

/** A relation between two boxes in its place. */
export interface PlacedRelation {
  readonly id: string;
  readonly kind: string;
  readonly box: CompoundEdge;
}

const isContains = ({ kind }: PlacedRelation) => kind === 'contains';

/** The paths of relations from box to box; those that lead back to their box also get the place of their label. */
export function relationPaths<Relation extends PlacedRelation>(
  relations: readonly Relation[],
  nodes: readonly PlacedShape[],
): ReadonlyMap<Relation, MarkedPath> {
  const paths = new Map<Relation, MarkedPath>();
  const loops = relations.filter(({ box }) => box.src === box.dst);
  const ends = { startKind: 'none', endKind: 'none' };
  const loopPaths = clippedEdges(
    loops.map(({ box }) => ({ box, ...ends })),
    nodes,
  );
  for (const [index, loop] of loops.entries()) {
    const path = loopPaths[index];
    if (path) paths.set(loop, path);
  }
  for (const relation of relations) {
    const { src, dst, route } = relation.box;
    if (src === dst || route.length < 2) continue;
    const startInset = isContains(relation) ? 2 * containsRadius : 0;
    const endRun = isContains(relation) ? bareRun : arrowRun;
    paths.set(relation, edgePath(route, undefined, startInset, 0, undefined, endRun));
  }
  return paths;
}

/** What contains has a crossed circle at the whole; other relations are dashed and end in an open arrow. */
export function drawRelation(relation: PlacedRelation, path: MarkedPath): string {
  const { id } = relation;
  const { d, sx, sy, sdx, sdy, ex, ey, edx, edy } = path;
  if (!isContains(relation)) {
    const arrow = markerLine(ex, ey, edx, edy, [
      [9, 4.5],
      [0, 0],
      [9, -4.5],
    ]);
    const markers = markerPath(arrow, ' stroke-linejoin="round"');
    return edgeElement({ classes: ' dravik-relationship-arrow', id, d, markers, dash: '5 4' });
  }
  const r = containsRadius;
  const place = `cx="${svgNum(sx - sdx * r)}" cy="${svgNum(sy - sdy * r)}"`;
  const cross =
    markerLine(sx, sy, sdx, sdy, [
      [0, 0],
      [2 * r, 0],
    ]) +
    markerLine(sx, sy, sdx, sdy, [
      [r, -r],
      [r, r],
    ]);
  const markers = `<circle class="dravik-marker" ${place} r="${r}"/>${markerPath(cross)}`;
  return edgeElement({ classes: ' dravik-relationship-contains', id, d, markers });
}
