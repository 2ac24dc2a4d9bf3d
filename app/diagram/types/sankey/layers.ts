import { DravikError } from '../../engine/dravik-error';
import type { Flow, PlacedNode } from './flow';

/** In which layer nodes stand that could stand in several. */
export type Alignment = 'justify' | 'left' | 'right' | 'center';

/** Gives every node its layer, so that all links lead to a later one, and returns the layers. */
export function assignLayers({ nodes }: Flow, alignment: Alignment): readonly PlacedNode[][] {
  const unmet = new Map(nodes.map((node) => [node, node.incoming.length]));
  const order = nodes.filter(({ incoming }) => incoming.length === 0);
  for (const node of order) {
    for (const { target } of node.outgoing) {
      target.layer = Math.max(target.layer, node.layer + 1);
      const left = (unmet.get(target) ?? 0) - 1;
      unmet.set(target, left);
      if (left === 0) order.push(target);
    }
  }
  const isInCircle = (node: PlacedNode) => (unmet.get(node) ?? 0) > 0;
  const start = nodes.find(isInCircle);
  if (start) throw circleError(start, isInCircle);

  const count = nodes.reduce((most, { layer }) => Math.max(most, layer + 1), 1);
  if (alignment === 'right') alignRight(order, count);
  else if (alignment === 'center') alignStarts(nodes);
  else if (alignment === 'justify') {
    for (const node of nodes) if (node.outgoing.length === 0) node.layer = count - 1;
  }
  const layers = Array.from({ length: count }, (): PlacedNode[] => []);
  for (const node of nodes) layers[node.layer]?.push(node);
  return layers;
}

/** As far to the right as what follows allows. */
function alignRight(order: readonly PlacedNode[], count: number): void {
  for (const node of order.toReversed()) {
    node.layer = count - 1;
    for (const { target } of node.outgoing) node.layer = Math.min(node.layer, target.layer - 1);
  }
}

/** Nodes where a flow begins stand right before what they lead to. */
function alignStarts(nodes: readonly PlacedNode[]): void {
  for (const node of nodes) {
    if (node.incoming.length > 0 || node.outgoing.length === 0) continue;
    node.layer = node.outgoing.reduce(
      (least, { target }) => Math.min(least, target.layer - 1),
      Infinity,
    );
  }
}

/** Goes back along the links until a node comes again: that one lies in a circle. */
function circleError(start: PlacedNode, isInCircle: (node: PlacedNode) => boolean): DravikError {
  const seen = new Set<PlacedNode>();
  let node = start;
  while (!seen.has(node)) {
    seen.add(node);
    node = node.incoming.map(({ source }) => source).find(isInCircle) ?? node;
  }
  return new DravikError(
    `Sankey diagrams cannot have circular links, and "${node.id}" is part of one.`,
    'semantic',
    { type: 'sankey' },
  );
}
