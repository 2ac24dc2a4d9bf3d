import { translateLayout } from './compound-layout';
import type { Box, CompoundEdge, CompoundNode, LayoutSize } from './records';
import { DrawingBounds } from './drawing-bounds';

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
 * Sets the unconnected parts in rows, each in the first one that has room for it. Nothing moves when that doesn't make the
 * drawing narrower.
 */
function packParts(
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

  const room = Math.max(maxWidth, ...parts.map(({ bounds }) => bounds.width));
  const rows: { width: number; height: number; readonly parts: typeof parts }[] = [];
  for (const part of parts) {
    const { width, height } = part.bounds;
    let row = rows.find((other) => other.width + gap + width <= room);
    if (!row) rows.push((row = { width: -gap, height: 0, parts: [] }));
    row.parts.push(part);
    row.width += gap + width;
    row.height = Math.max(row.height, height);
  }
  const widest = Math.max(...rows.map(({ width }) => width));
  if (parts.length < 2 || widest >= before) return;

  let y = 0;
  for (const row of rows) {
    let x = (widest - row.width) / 2;
    for (const { bounds, beside, ...part } of row.parts) {
      const [dx, dy] = [x - bounds.left, y - bounds.top];
      translateLayout(part.nodes, part.edges, dx, dy);
      for (const attachment of beside) {
        attachment.x += dx;
        attachment.y += dy;
      }
      x += bounds.width + gap;
    }
    y += row.height + gap;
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

/**
 * Answers what a finished layout takes up, after its unconnected parts were set in rows, `gap` apart, where it was wider than
 * `maxWidth`. `besideNodes` tells what stands beside nodes in their present places.
 */
export function boundsInRows(
  nodes: readonly CompoundNode[],
  edges: readonly CompoundEdge[],
  besideNodes: () => readonly Attachment[],
  maxWidth: number,
  gap: number,
): DrawingBounds {
  const measure = () => {
    const bounds = new DrawingBounds();
    for (const box of [...nodes, ...besideNodes()]) bounds.add(box);
    for (const edge of edges) bounds.addEdge(edge);
    return bounds;
  };
  const bounds = measure();
  if (bounds.width <= maxWidth) return bounds;
  packParts(nodes, edges, besideNodes(), maxWidth, gap);
  return measure();
}
