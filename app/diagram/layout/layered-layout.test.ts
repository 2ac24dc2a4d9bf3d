import { describe, expect, test } from 'vitest';

import { layeredLayout } from './layered-layout';
import { NodeKind, newLayoutEdge, newLayoutNode } from './records';
import type { LayoutEdge, LayoutNode, LayoutOptions } from './records';

const options: LayoutOptions = { nodeSep: 40, edgeSep: 16, rankSep: 48, portSep: 20, headRoom: 7 };

const boxes = (count: number, span = 0) =>
  Array.from({ length: count }, (): LayoutNode => ({ ...newLayoutNode(60, 30), span }));

function layOut(nodes: LayoutNode[], edges: LayoutEdge[], extra: Partial<LayoutOptions> = {}) {
  const size = layeredLayout(nodes, edges, { ...options, ...extra });
  return { size, nodes, edges, ranks: nodes.map(({ rank }) => rank) };
}

describe('ranks', () => {
  const port = (kind: NodeKind) => newLayoutNode(0, 0, kind);
  test.each<[string, LayoutNode[], LayoutEdge[], number[], boolean[]]>([
    [
      'double where two edges join a pair, and a cycle is turned once',
      boxes(2),
      [newLayoutEdge(0, 1), newLayoutEdge(1, 0)],
      [0, 2],
      [false, true],
    ],
    [
      'double where an edge has a label',
      boxes(3),
      [newLayoutEdge(0, 1, 1, 40, 20), newLayoutEdge(1, 2)],
      [0, 2, 4],
      [false, false],
    ],
    [
      'put a node next to the one that it leads to',
      boxes(4),
      [newLayoutEdge(0, 1), newLayoutEdge(1, 2), newLayoutEdge(3, 2)],
      [0, 1, 2, 1],
      [false, false, false],
    ],
    [
      'keep ports outside, whatever the direction of their edges',
      [...boxes(2), port(NodeKind.topPort), port(NodeKind.bottomPort)],
      [newLayoutEdge(0, 1), newLayoutEdge(1, 2), newLayoutEdge(3, 0)],
      [1, 2, 0, 3],
      [false, true, true],
    ],
  ])('%s', (_, nodes, edges, ranks, reversed) => {
    const drawing = layOut(nodes, edges);
    expect(drawing.ranks).toEqual(ranks);
    expect(drawing.edges.map((edge) => edge.reversed)).toEqual(reversed);
  });
});

test('nodes alone keep their size and distance', () => {
  expect(layOut([], []).size).toEqual({ width: 0, height: 0 });
  const { size, nodes } = layOut(boxes(1), []);
  expect([size, nodes[0]]).toMatchObject([
    { width: 60, height: 30 },
    { x: 30, y: 15 },
  ]);
  expect(layOut(boxes(3), []).nodes.map(({ x }) => x)).toEqual([30, 130, 230]);
});

test('an edge against the flow still runs from its tail to its head', () => {
  const { nodes, edges } = layOut(boxes(2), [newLayoutEdge(0, 1), newLayoutEdge(1, 0)]);
  const [upper, lower] = nodes.map(({ y }) => y);
  const [, startY] = edges[1]?.points ?? [];
  expect([startY, edges[1]?.points.at(-1)]).toEqual([(lower ?? 0) - 15, (upper ?? 0) + 15]);
});

test('ends of edges spread over the side of a wide node', () => {
  const edges = [newLayoutEdge(0, 1), newLayoutEdge(0, 2), newLayoutEdge(0, 3)];
  const { nodes } = layOut(boxes(4, 50), edges);
  const inOrder = edges.toSorted(
    (one, other) => (nodes[one.head]?.x ?? 0) - (nodes[other.head]?.x ?? 0),
  );
  const [left = 0, middle = 0, right = 0] = inOrder.map(({ tailDx }) => tailDx);
  expect(middle - left).toBeGreaterThanOrEqual(8);
  expect(right - middle).toBeGreaterThanOrEqual(8);
  expect(Math.max(-left, right)).toBeLessThanOrEqual(25);
});

test('steps that would run on each other get levels of their own', () => {
  const crossing = [newLayoutEdge(0, 3), newLayoutEdge(1, 2)];
  const nodes = boxes(4);
  for (const [at, node] of nodes.entries()) node.pin = at % 2 === 0 ? -1 : 1;
  const { edges } = layOut(nodes, crossing, { tracks: true });
  const levels = edges.map(({ points }) => points[3] ?? 0);
  expect(edges.every(({ points }) => points.length === 8 && points[3] === points[5])).toBe(true);
  expect(Math.abs((levels[0] ?? 0) - (levels[1] ?? 0))).toBeGreaterThanOrEqual(10);
});

test('an edge over too many ranks is drawn straight', () => {
  const { edges } = layOut(boxes(4), [newLayoutEdge(0, 1, 20_002), newLayoutEdge(2, 3, 3)]);
  expect(edges.map(({ points }) => points.length)).toEqual([4, expect.any(Number)]);
  expect(edges[0]?.points.every(Number.isFinite)).toBe(true);
});

test('a chain of 12,000 nodes needs no deep stack', () => {
  const nodes = boxes(12_000);
  const { ranks } = layOut(
    nodes,
    nodes.slice(1).map((_, at) => newLayoutEdge(at, at + 1)),
  );
  expect(ranks.at(-1)).toBe(11_999);
});
