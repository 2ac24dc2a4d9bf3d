import { edgePath } from '../../layout/edge-path';
import { flattenPath } from '../../layout/path-points';
import type { Point } from '../../layout/route-points';
import type { EdgeDrawing, NodeDrawing } from './sizes';

/**
 * The points where edges pass the height of a group's upper border, for layouts whose routes have none there: the titles
 * of groups look for edges in such points.
 */
export function borderCrossings(
  edges: readonly EdgeDrawing[],
  nodes: readonly NodeDrawing[],
): readonly Point[] {
  const groups = nodes.filter(({ node, box }) => node.isGroup && box.parent >= 0);
  const heights = new Set(groups.map(({ box }) => box.y - box.h / 2));
  const crossings: Point[] = [];
  if (heights.size === 0) return crossings;
  for (const { edge, box } of edges) {
    for (const line of flattenPath(edgePath(box.route, edge.curve).tokens)) {
      for (const [at, to] of line.entries()) {
        const from = line[at - 1] ?? to;
        for (const y of heights) {
          if (from.y < y === to.y < y) continue;
          const x = from.x + ((to.x - from.x) * (y - from.y)) / (to.y - from.y);
          crossings.push({ x, y });
        }
      }
    }
  }
  return crossings;
}
