import type { IconHook } from '../../engine/type-module';
import { drawArrowEdge } from '../../kit/shapes/edge-element';
import { clippedEdges } from '../../kit/shapes/edge-ends-on-shapes';
import { drawEdgeLabel } from '../../kit/shapes/edge-label';
import type { GraphLayers } from '../../kit/shapes/graph-layers';
import type { FilledBox } from '../../layout/group-ink';
import type { EdgeDrawing, NodeDrawing } from './sizes';

/** Draws all edges from the outline of one shape to that of the other. Invisible ones have only their label. */
export function drawEdges(
  layers: GraphLayers,
  edges: readonly EdgeDrawing[],
  nodes: readonly NodeDrawing[],
  filledBoxes: readonly FilledBox[],
  icons: IconHook | undefined,
): void {
  const visible = edges.filter(({ edge }) => edge.stroke !== 'invisible');
  const lines = visible.map(({ edge, box }) => ({ ...edge, box }));
  for (const [index, path] of clippedEdges(lines, nodes).entries()) {
    const drawing = visible[index];
    if (!path || !drawing) continue;
    const { edge, style } = drawing;
    const { id, stroke, startKind, endKind } = edge;
    const thick = stroke === 'thick';
    const dash = stroke === 'dotted' ? '3 4' : undefined;
    const parts = { id, path, startKind, endKind, style, thick, dash };
    const { casing, edge: element } = drawArrowEdge(parts, filledBoxes);
    layers.casings += casing;
    layers.edges += element;
  }
  for (const { edge, style, label, box } of edges) {
    if (label.height === 0) continue;
    layers.labels += drawEdgeLabel(edge.id, label, box.labelX, box.labelY, style.text, icons);
  }
}
