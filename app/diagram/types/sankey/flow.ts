import type { SankeyModel } from './model';

/** A node in one layout, which writes into it. */
export interface PlacedNode {
  readonly id: string;
  readonly index: number;
  readonly incoming: PlacedLink[];
  readonly outgoing: PlacedLink[];
  /** What comes in or goes out, whichever is more. */
  value: number;
  /** The same as a multiple of the largest link's value. */
  size: number;
  /** Counted from the left. */
  layer: number;
  x: number;
  /** Its top. */
  y: number;
  height: number;
  /** What is kept free above it and below it for its label. */
  margin: number;
}

export interface PlacedLink {
  readonly source: PlacedNode;
  readonly target: PlacedNode;
  /** 0 when less than that was written. */
  readonly value: number;
  readonly size: number;
  thickness: number;
  /** The middle of each end, from the top of its node. */
  sourceOffset: number;
  targetOffset: number;
}

export interface Flow {
  readonly nodes: readonly PlacedNode[];
  readonly links: readonly PlacedLink[];
}

export function newFlow(model: SankeyModel): Flow {
  const nodes = Array.from(model.nodes.values(), ({ id, index }): PlacedNode => ({
    id,
    index,
    incoming: [],
    outgoing: [],
    value: 0,
    size: 0,
    layer: 0,
    x: 0,
    y: 0,
    height: 0,
    margin: 0,
  }));
  const largest = model.links.reduce((most, { value }) => Math.max(most, value), 0);
  const links = model.links.flatMap((written) => {
    const [source, target] = [nodes[written.source.index], nodes[written.target.index]];
    if (!source || !target) return [];
    const value = Math.max(0, written.value);
    const size = largest > 0 ? value / largest : 0;
    const link = { source, target, value, size, thickness: 0, sourceOffset: 0, targetOffset: 0 };
    source.outgoing.push(link);
    target.incoming.push(link);
    return [link];
  });
  for (const node of nodes) {
    node.value = larger(node, ({ value }) => value);
    node.size = larger(node, ({ size }) => size);
  }
  return { nodes, links };
}

function larger({ incoming, outgoing }: PlacedNode, amount: (link: PlacedLink) => number): number {
  const sum = (links: readonly PlacedLink[]) =>
    links.reduce((total, link) => total + amount(link), 0);
  return Math.max(sum(incoming), sum(outgoing));
}
