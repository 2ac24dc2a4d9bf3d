import type { PlacedLink, PlacedNode } from './flow';

const rounds = 6;
/** How much of the way nodes go in a round, as a share of that in the round before. */
const fading = 0.99;

/**
 * Pulls the nodes of every layer to the height of those that they are linked with: first to their right, then to their
 * left, and so on.
 */
export function relax(
  nodes: readonly PlacedNode[],
  layers: readonly PlacedNode[][],
  height: number,
  padding: number,
): void {
  const placeAllEnds = () => {
    for (const node of nodes) {
      placeEnds(node, 'outgoing');
      placeEnds(node, 'incoming');
    }
  };
  placeAllEnds();
  for (let round = 0; round < rounds; round++) {
    const weight = fading ** round;
    const pullLayer = (layer: PlacedNode[], side: Side) => {
      for (const node of layer) pull(node, side, weight);
      layer.sort((one, other) => middleOf(one) - middleOf(other) || one.index - other.index);
      resolveOverlaps(layer, height, padding);
    };
    for (const layer of layers.slice(0, -1).toReversed()) pullLayer(layer, 'outgoing');
    placeAllEnds();
    for (const layer of layers.slice(1)) pullLayer(layer, 'incoming');
    placeAllEnds();
  }
}

/** The links at the right of a node, or at its left. */
type Side = 'outgoing' | 'incoming';

const middleOf = ({ y, height }: PlacedNode) => y + height / 2;

const otherEnd = (link: PlacedLink, side: Side) =>
  side === 'outgoing' ? link.target : link.source;

/** Orders the ends of links on one side of a node as their other ends lie, so that they cross less. */
function placeEnds(node: PlacedNode, side: Side): void {
  const links = node[side].toSorted(
    (one, other) => middleOf(otherEnd(one, side)) - middleOf(otherEnd(other, side)),
  );
  let top = 0;
  for (const link of links) {
    link[side === 'outgoing' ? 'sourceOffset' : 'targetOffset'] = top + link.thickness / 2;
    top += link.thickness;
  }
}

/** Moves a node to where its links on that side would be level, on average. */
function pull(node: PlacedNode, side: Side, weight: number): void {
  const links = node[side];
  if (links.length === 0) return;
  placeEnds(node, side);
  let wanted = 0;
  let thickness = 0;
  for (const link of links) {
    const drop = link.targetOffset - link.sourceOffset;
    wanted += link.thickness * (otherEnd(link, side).y + (side === 'outgoing' ? drop : -drop));
    thickness += link.thickness;
  }
  const target =
    thickness > 0
      ? wanted / thickness
      : links.reduce((sum, link) => sum + middleOf(otherEnd(link, side)), 0) / links.length -
        node.height / 2;
  node.y += (target - node.y) * weight;
}

/** Pushes nodes down off each other, then up again from the bottom. */
function resolveOverlaps(layer: readonly PlacedNode[], height: number, padding: number): void {
  let top = 0;
  for (const node of layer) {
    node.y = Math.max(node.y, top + node.margin);
    top = node.y + node.height + node.margin + padding;
  }
  let bottom = height;
  for (const node of layer.toReversed()) {
    node.y = Math.min(node.y, bottom - node.margin - node.height);
    bottom = node.y - node.margin - padding;
  }
}
