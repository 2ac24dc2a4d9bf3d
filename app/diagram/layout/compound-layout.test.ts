import { describe, expect, test } from 'vitest';

import { compoundLayout, translateLayout } from './compound-layout';
import { edgePath } from './edge-path';
import { entersGroup } from './group-ink';
import { clearCrossedGroupDirs } from './nesting';
import { randomGraph } from './test-random-graph';
import type { RandomGraph } from './test-random-graph';
import { newCompoundEdge, newCompoundNode } from './records';
import type { Box, CompoundNode, LayoutOptions, LayoutSize } from './records';
import type { Point } from './route-points';
import { testRoute } from './test-route';

const options: LayoutOptions = { nodeSep: 40, edgeSep: 16, rankSep: 48, portSep: 20, headRoom: 7 };
const curves: readonly Partial<LayoutOptions>[] = [{}, { tracks: true }, { straight: true }];

/** More on request: RANDOM_GRAPHS=20000 npx vitest run app/diagram/layout */
const graphs = Number(process.env['RANDOM_GRAPHS'] ?? 240);

const tolerance = 0.02;

interface Bounds {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

const boundsOf = ({ x, y, w, h }: Box): Bounds => ({
  left: x - w / 2,
  top: y - h / 2,
  right: x + w / 2,
  bottom: y + h / 2,
});

const overlap = (one: Bounds, other: Bounds) =>
  one.left < other.right - tolerance &&
  other.left < one.right - tolerance &&
  one.top < other.bottom - tolerance &&
  other.top < one.bottom - tolerance;

const holds = (outer: Bounds, inner: Bounds) =>
  outer.left <= inner.left + tolerance &&
  outer.top <= inner.top + tolerance &&
  outer.right >= inner.right - tolerance &&
  outer.bottom >= inner.bottom - tolerance;

const isOnBorder = ({ x, y }: Point, node: Box) => {
  const { left, top, right, bottom } = boundsOf(node);
  const isNear = (one: number, other: number) => Math.abs(one - other) < tolerance;
  const isWithin = holds(boundsOf(node), { left: x, top: y, right: x, bottom: y });
  return isWithin && (isNear(x, left) || isNear(x, right) || isNear(y, top) || isNear(y, bottom));
};

/** The groups around a node, from the innermost outward. */
function groupsAround(nodes: readonly CompoundNode[], index: number): CompoundNode[] {
  const groups: CompoundNode[] = [];
  for (let group = nodes[nodes[index]?.parent ?? -1]; group; group = nodes[group.parent]) {
    groups.push(group);
  }
  return groups;
}

/** Everything that is wrong with a drawing. */
function faultsIn({ nodes, edges }: RandomGraph, { width, height }: LayoutSize): string[] {
  const faults: string[] = [];
  const drawing = { left: 0, top: 0, right: width, bottom: height };
  for (const [index, node] of nodes.entries()) {
    const bounds = boundsOf(node);
    if (!Object.values(bounds).every(Number.isFinite)) faults.push(`node ${index} is nowhere`);
    const parent = nodes[node.parent];
    if (!holds(parent ? boundsOf(parent) : drawing, bounds))
      faults.push(`node ${index} sticks out`);
    for (const [before, other] of nodes.slice(0, index).entries()) {
      if (other.parent === node.parent && overlap(bounds, boundsOf(other))) {
        faults.push(`nodes ${before} and ${index} overlap`);
      }
    }
  }

  const labels: Bounds[] = [];
  for (const [index, edge] of edges.entries()) {
    const { src, dst, route, labelX, labelY, labelW, labelH } = edge;
    const tail = nodes[src];
    const head = nodes[dst];
    const numbers = [...route.flatMap(({ x, y }) => [x, y]), labelX, labelY];
    if (!numbers.every(Number.isFinite)) faults.push(`edge ${index} is nowhere`);
    if (!tail || !head || tail === head) continue;
    const aroundTail = groupsAround(nodes, src);
    const aroundHead = groupsAround(nodes, dst);
    if (aroundTail.includes(head) || aroundHead.includes(tail)) continue;

    const [first] = route;
    const last = route.at(-1);
    if (!first || !isOnBorder(first, tail)) faults.push(`edge ${index} begins off its node`);
    if (!last || !isOnBorder(last, head)) faults.push(`edge ${index} ends off its node`);
    for (const group of [...aroundTail, ...aroundHead]) {
      if (aroundTail.includes(group) && aroundHead.includes(group)) continue;
      const crossings = route.filter((point) => isOnBorder(point, group)).length;
      if (crossings !== 1) faults.push(`edge ${index} is on a border ${crossings} times`);
    }
    if (labelW === 0) continue;
    const label = boundsOf({ x: labelX, y: labelY, w: labelW, h: labelH });
    const isCovered = nodes.some((node) => !node.isGroup && overlap(label, boundsOf(node)));
    if (isCovered || labels.some((other) => overlap(label, other))) {
      faults.push(`the label of edge ${index} is covered`);
    }
    labels.push(label);
  }
  return faults;
}

describe.each(curves)('random graphs with %o', (curve) => {
  const draw = (seed: number) => {
    const graph = randomGraph(seed, 2 + (seed % 59));
    const { nodes, edges, direction } = graph;
    return { ...graph, size: compoundLayout(nodes, edges, direction, { ...options, ...curve }) };
  };

  test('are drawn soundly, and the same again', { timeout: 0 }, () => {
    for (let seed = 1; seed <= graphs / curves.length; seed++) {
      const drawing = draw(seed);
      expect(faultsIn(drawing, drawing.size), `seed ${seed}`).toEqual([]);
      expect(draw(seed), `seed ${seed} once more`).toEqual(drawing);
    }
  });
});

test('edges lead past all nodes where the flow runs one way', () => {
  for (let seed = 1; seed <= 100; seed++) {
    const { nodes, edges, direction } = randomGraph(seed, 2 + (seed % 59));
    clearCrossedGroupDirs(
      nodes,
      edges.map(({ src, dst }) => [src, dst]),
    );
    compoundLayout(nodes, edges, direction, options);
    const boxes = nodes.map((node) => {
      const { left, top, right, bottom } = boundsOf(node);
      return { node, box: [left, top, right, bottom], shape: '' } as const;
    });
    for (const { src, dst, route } of edges) {
      const ends = [nodes[src], nodes[dst]];
      const isInward = [src, dst].some((end) =>
        groupsAround(nodes, end).some((group) => ends.includes(group)),
      );
      if (src === dst || isInward) continue;
      const others = boxes.filter(({ node }) => !node.isGroup && !ends.includes(node));
      const { d, tokens } = edgePath(route);
      expect(entersGroup(d, [], others, tokens), `${src} to ${dst}, seed ${seed}`).toBe(false);
    }
  }
});

const group = (parent = -1): CompoundNode => ({
  ...newCompoundNode(0, 0, parent),
  isGroup: true,
  padX: 20,
  padTop: 40,
  padBottom: 10,
  minW: 30,
});

const edge = (src: number, dst: number) => newCompoundEdge(src, dst, 1, 30, 20);

test('groups that lie in each other or in nothing are taken apart', () => {
  const nodes = [
    newCompoundNode(50, 30, 1),
    group(2),
    group(1),
    newCompoundNode(50, 30, 0),
    group(9),
  ];
  const size = compoundLayout(nodes, [], 'TB', options);
  expect(nodes.map(({ parent }) => parent)).toEqual([1, -1, 1, -1, -1]);
  expect(faultsIn({ nodes, edges: [], direction: 'TB' }, size)).toEqual([]);
  expect(nodes[4]).toMatchObject({ w: 40, h: 50 });
});

test('edges within one node or one group only get simple places', () => {
  const nodes = [group(), newCompoundNode(50, 30, 0)];
  const edges = [edge(1, 1), edge(0, 1)];
  compoundLayout(nodes, edges, 'TB', options);
  translateLayout(nodes, edges, 100, 1000);
  expect(nodes[1]).toMatchObject({ x: 145, y: 1055 });
  expect(edges).toMatchObject([
    { route: [], labelX: 213, labelY: 1055 },
    { route: testRoute([145, 1040, 0, 145, 1055, 0]), labelX: 145, labelY: 1047.5 },
  ]);
});

test('edges that leave a group across its flow begin apart from each other', () => {
  const nodes = [
    { ...group(), dir: 'LR' as const },
    newCompoundNode(80, 30, 0),
    newCompoundNode(50, 30),
  ];
  const edges = [edge(1, 2), edge(2, 1), edge(1, 2)];
  compoundLayout(nodes, edges, 'TB', options);
  const ends = edges.map(({ src, route }) => (src === 1 ? route[0] : route.at(-1))?.x ?? NaN);
  const middle = nodes[1]?.x ?? NaN;
  expect(ends.toSorted((one, other) => one - other)).toEqual([middle - 16, middle, middle + 16]);
});

test('edges that cross too many borders end at the outermost groups', () => {
  const nodes = Array.from({ length: 200 }, (_, at) => group(at - 1));
  nodes.push(newCompoundNode(50, 30, 199), newCompoundNode(50, 30));
  const edges = Array.from({ length: 201 }, () => edge(200, 201));
  compoundLayout(nodes, edges, 'TB', options);
  expect([edges[199]?.src, edges[200]?.src]).toEqual([200, 0]);
});
