import type { IconHook } from '../../engine/type-module';
import { drawArrowEdge } from '../../kit/shapes/edge-element';
import { drawEdgeLabel } from '../../kit/shapes/edge-label';
import { boxSide, clipToShape } from '../../kit/shapes/shape-ends';
import { edgePath } from '../../layout/edge-path';
import type { FilledBox } from '../../layout/group-ink';
import { arrowInset, markerGaps } from '../../layout/markers';
import type { MarkedPath } from '../../layout/records';
import { selfLoopPath } from '../../layout/self-loop';
import { loopGap, type EdgeDrawing, type NodeDrawing } from './sizes';

interface DrawnEdges {
  casings: string;
  edges: string;
  labels: string;
}

/** Draws all edges from the outline of one shape to that of the other. */
export function drawEdges(
  edges: readonly EdgeDrawing[],
  nodes: readonly NodeDrawing[],
  filledBoxes: readonly FilledBox[],
  icons: IconHook | undefined,
): DrawnEdges {
  const pathOf = pathMaker(edges, nodes);
  const drawn: DrawnEdges = { casings: '', edges: '', labels: '' };
  for (const drawing of edges) {
    const { edge, style, label, box } = drawing;
    const { id, stroke, startKind, endKind } = edge;
    const path = pathOf(drawing);
    if (path) {
      const thick = stroke === 'thick';
      const dash = stroke === 'dotted' ? '3 4' : undefined;
      const parts = { id, path, startKind, endKind, style, thick, dash };
      const { casing, edge: element } = drawArrowEdge(parts, filledBoxes);
      drawn.casings += casing;
      drawn.edges += element;
    }
    if (label.height > 0) {
      drawn.labels += drawEdgeLabel(id, label, box.labelX, box.labelY, style.text, icons);
    }
  }
  return drawn;
}

/** The path of an edge; nothing for an invisible one. Loops of one node lie around each other in their order. */
function pathMaker(edges: readonly EdgeDrawing[], nodes: readonly NodeDrawing[]) {
  const gaps = markerGaps();
  const loops = new Map<NodeDrawing, number>();
  for (const { edge, box } of edges) {
    const { src, dst, route } = box;
    const start = nodes[src]?.box;
    const end = nodes[dst]?.box;
    if (!start || !end || src === dst || edge.stroke === 'invisible') continue;
    gaps.add(src, boxSide(route, 0, start), edge.startKind);
    gaps.add(dst, boxSide(route, route.length - 3, end), edge.endKind);
  }

  return ({ edge, box }: EdgeDrawing): MarkedPath | undefined => {
    const { src, dst } = box;
    const start = nodes[src];
    const end = nodes[dst];
    if (!start || !end || edge.stroke === 'invisible') return undefined;
    const endInset = arrowInset(edge.endKind);
    if (src === dst) {
      const index = loops.get(start) ?? 0;
      loops.set(start, index + 1);
      // A group has only the size that the layout gave it.
      const { w, h } = start.node.isGroup ? start.box : start;
      return selfLoopPath(start.box, w, h, index, start.isSideways, loopGap, endInset, box);
    }
    const route = [...box.route];
    const last = route.length - 3;
    if (last < 3) return undefined;
    const startGap = gaps.of(src, boxSide(route, 0, start.box));
    const endGap = gaps.of(dst, boxSide(route, last, end.box));
    clipToShape(route, 0, start, start.box);
    clipToShape(route, last, end, end.box);
    return edgePath(route, edge.curve, arrowInset(edge.startKind), endInset, startGap, endGap);
  };
}
