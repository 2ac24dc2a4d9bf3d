import { translateLayout } from '../../layout/compound-layout';
import type { Box, CompoundEdge, CompoundNode, LayoutSize } from '../../layout/records';
import { DrawingBounds } from '../../layout/drawing-bounds';

/** Something that stands beside a node and moves with it. */
export interface Attachment extends Box {
  readonly node: number;
}

/** Nodes that hang together by edges or lie in one group. */
interface Part {
  readonly indices: number[];
  readonly nodes: CompoundNode[];
  readonly edges: CompoundEdge[];
}

/** Lays out every unconnected part on its own and puts them beside each other, `gap` apart. */
export function layOutApart(
  nodes: readonly CompoundNode[],
  edges: readonly CompoundEdge[],
  gap: number,
  layOut: (nodes: readonly CompoundNode[], edges: readonly CompoundEdge[]) => LayoutSize,
): void {
  let x = 0;
  for (const part of findParts(nodes, edges)) {
    const places = new Map(part.indices.map((index, place) => [index, place]));
    renumber(part, (index) => places.get(index) ?? -1);
    const { width } = layOut(part.nodes, part.edges);
    renumber(part, (place) => part.indices[place] ?? -1);
    translateLayout(part.nodes, part.edges, x, 0);
    x += width + gap;
  }
}

function renumber({ nodes, edges }: Part, numberOf: (index: number) => number) {
  for (const node of nodes) node.parent = numberOf(node.parent);
  for (const edge of edges) {
    edge.src = numberOf(edge.src);
    edge.dst = numberOf(edge.dst);
  }
}

/**
 * Sets the unconnected parts of a finished layout in rows no wider than `maxWidth`, `gap` apart. Nothing moves when that
 * doesn't make the drawing narrower.
 */
export function packParts(
  nodes: readonly CompoundNode[],
  edges: readonly CompoundEdge[],
  attachments: readonly Attachment[],
  maxWidth: number,
  gap: number,
): void {
  const parts = findParts(nodes, edges).map((part) => {
    const bounds = new DrawingBounds();
    const own = new Set(part.indices);
    const beside = attachments.filter(({ node }) => own.has(node));
    for (const box of [...part.nodes, ...beside]) bounds.add(box);
    for (const edge of part.edges) bounds.addEdge(edge);
    return { ...part, beside, bounds };
  });
  const before =
    Math.max(...parts.map(({ bounds }) => bounds.right)) -
    Math.min(...parts.map(({ bounds }) => bounds.left));

  let [x, y, rowHeight, widest] = [0, 0, 0, 0];
  const moves = parts.map(({ bounds }) => {
    const { left, top, width, height } = bounds;
    if (x > 0 && x + width > maxWidth) {
      y += rowHeight + gap;
      x = 0;
      rowHeight = 0;
    }
    const move = { dx: x - left, dy: y - top };
    widest = Math.max(widest, x + width);
    x += width + gap;
    rowHeight = Math.max(rowHeight, height);
    return move;
  });
  if (parts.length < 2 || widest >= before) return;

  for (const [at, part] of parts.entries()) {
    const { dx, dy } = moves[at] ?? { dx: 0, dy: 0 };
    translateLayout(part.nodes, part.edges, dx, dy);
    for (const attachment of part.beside) {
      attachment.x += dx;
      attachment.y += dy;
    }
  }
}

/** The parts in the order of their first nodes. */
function findParts(
  nodes: readonly CompoundNode[],
  edges: readonly CompoundEdge[],
): readonly Part[] {
  const heads = nodes.map((_, index) => index);
  const headOf = (index: number) => {
    let at = index;
    for (let head = heads[at] ?? at; head !== at; head = heads[at] ?? at) {
      heads[at] = heads[head] ?? head;
      at = head;
    }
    return at;
  };
  for (const [index, { parent }] of nodes.entries()) {
    if (parent >= 0) heads[headOf(index)] = headOf(parent);
  }
  for (const { src, dst } of edges) heads[headOf(src)] = headOf(dst);

  const parts = new Map<number, Part>();
  for (const [index, node] of nodes.entries()) {
    const head = headOf(index);
    const part = parts.get(head) ?? { indices: [], nodes: [], edges: [] };
    parts.set(head, part);
    part.indices.push(index);
    part.nodes.push(node);
  }
  for (const edge of edges) parts.get(headOf(edge.src))?.edges.push(edge);
  return [...parts.values()];
}
