import { expect, it } from 'vitest';

import { edgePath } from '../../layout/edge-path';
import { entersGroup } from '../../layout/group-ink';
import { randomGraph, type RandomGraph } from '../../layout/test-random-graph';
import { newCompoundNode, type CompoundNode } from '../../layout/records';
import { overlap } from './columns';
import { layoutLanes } from './lane-layout';

/** A random graph whose loose nodes lie in a lane of their own. */
function randomLanes(seed: number) {
  const { nodes, edges, direction } = randomGraph(seed, 12 + (seed % 50));
  const lane = Object.assign(newCompoundNode(0, 0), { isGroup: true, padTop: 20, minW: 28 });
  const place = nodes.push(lane) - 1;
  for (const node of nodes) if (!node.isGroup && node.parent === -1) node.parent = place;
  return { nodes, edges, direction };
}

const options = { nodeSep: 40, edgeSep: 16, rankSep: 48, portSep: 20 };

const holds = (outer: CompoundNode, inner: CompoundNode) =>
  Math.abs(outer.x - inner.x) <= (outer.w - inner.w) / 2 + 0.01 &&
  Math.abs(outer.y - inner.y) <= (outer.h - inner.h) / 2 + 0.01;

/** The edges between boxes that lead through another one. */
function edgesThroughBoxes({ nodes, edges }: Pick<RandomGraph, 'nodes' | 'edges'>) {
  const around = new Set(nodes.map(({ parent }) => nodes[parent]));
  const boxes = nodes
    .filter((node) => node.parent !== -1 && !around.has(node))
    .map((node) => {
      const { x, y, w, h } = node;
      return { node, box: [x - w / 2, y - h / 2, x + w / 2, y + h / 2], shape: '' } as const;
    });
  return edges.filter(({ src, dst, route }) => {
    const others = boxes.filter(({ node }) => node !== nodes[src] && node !== nodes[dst]);
    if (src === dst || others.length > boxes.length - 2) return false;
    const { d, tokens } = edgePath(route);
    return entersGroup(d, [], others, tokens);
  });
}

it('keeps members inside their groups and everything else apart', { timeout: 60_000 }, () => {
  for (let seed = 1; seed <= 100; seed++) {
    const { nodes, edges, direction } = randomLanes(seed);
    const size = layoutLanes(nodes, edges, direction, options);
    const groupsAround = (node: CompoundNode) => {
      const groups = new Set([node]);
      for (let at = nodes[node.parent]; at; at = nodes[at.parent]) groups.add(at);
      return groups;
    };
    const faults = nodes.flatMap((node, place) => {
      const around = nodes[node.parent];
      const isOut = around && !holds(around, node) ? [`${place} leaves its group`] : [];
      const met = nodes.slice(place + 1).filter((other) => {
        const isRelated = groupsAround(node).has(other) || groupsAround(other).has(node);
        return !isRelated && overlap(node, other, -0.01);
      });
      return [...isOut, ...met.map((other) => `${place} meets ${nodes.indexOf(other)}`)];
    });
    const numbers = [
      size.width,
      size.height,
      ...edges.flatMap(({ route }) => route.flatMap(({ x, y }) => [x, y])),
    ];
    if (!numbers.every(Number.isFinite)) faults.push('not finite');
    for (const { src, dst } of edgesThroughBoxes({ nodes, edges })) {
      faults.push(`${src} to ${dst} leads through a box`);
    }

    const again = randomLanes(seed);
    layoutLanes(again.nodes, again.edges, direction, options);
    expect({ seed, direction, faults }).toEqual({ seed, direction, faults: [] });
    expect(again).toEqual({ nodes, edges, direction });
  }
});
