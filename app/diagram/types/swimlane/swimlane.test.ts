import { describe, expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { fallbackMeasurer } from '../../engine/measuring';
import { edgePath } from '../../layout/edge-path';
import { enclosingGroup } from '../../layout/group-ink';
import { randomGraph, type RandomGraph } from '../../layout/random-graph';
import { newCompoundNode, type CompoundNode } from '../../layout/records';
import { typeModule } from './index';
import { layoutLanes } from './lane-layout';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

const draw = (source: string) => engine.render(source, { measurer: fallbackMeasurer });

/** The id, the header and the frame of every lane: left, top, width, height. */
const lanesIn = (svg: string) =>
  Array.from(
    svg.matchAll(
      /<g class="dravik-cluster dravik-lane[^>]*" data-id="([^"]*)"><rect([^>]*)\/><rect([^>]*)\/>/g,
    ),
    ([, id = '', frame = '', header = '']) => ({ id, frame: box(frame), header: box(header) }),
  ).toReversed();

const box = (attrs: string) =>
  ['x', 'y', 'width', 'height'].map((name) =>
    Number(new RegExp(` ${name}="([^"]*)"`).exec(attrs)?.[1]),
  );

describe('lanes', () => {
  it('lie above each other in a row’s direction, what is in none of them first', () => {
    const { svg, width } = draw(
      'swimlane-beta LR\nsubgraph 하나\ndirection TB\nA-->B\nend\nsubgraph 둘\nC\nend\nB-->C-->D',
    );
    const lanes = lanesIn(svg);
    expect(lanes.map(({ id }) => id)).toEqual(['__swimlane_default__', '하나', '둘']);
    for (const [place, { frame, header }] of lanes.entries()) {
      const [, top = 0, , height = 0] = lanes[place - 1]?.frame ?? [8, 8, 0, 0];
      expect(frame).toEqual([8, top + height, width - 16, 96]);
      expect(header).toEqual([8, top + height, 40, 96]);
    }
    expect(svg.split('rotate(-90').length - 1).toBe(2);
    expect(svg).toContain('dravik-swimlane');
  });

  it('stand side by side otherwise, and take their fill in the header only', () => {
    const { svg, height } = draw(
      'swimlane-beta\nsubgraph a\nA\nend\nsubgraph b\nB\nend\nA-->B\nstyle a fill:#000',
    );
    const [a, b] = lanesIn(svg);
    expect(a).toMatchObject({ frame: [8, 8, 96, height - 16], header: [8, 8, 96, 40] });
    expect(b).toMatchObject({ frame: [104, 8, 96, height - 16] });
    expect(svg).toContain('fill:#000');
    expect(svg).not.toContain('dravik-casings');
  });

  it('exist without subgraphs, and where these name each other', () => {
    expect(lanesIn(draw('swimlane-beta\nA-->B').svg)).toMatchObject([{ header: [8, 8, 96, 34] }]);
    const circle = 'subgraph a\nb\nx\nend\nsubgraph b\na\ny\nend';
    expect(lanesIn(draw(`swimlane-beta\n${circle}`).svg)).toHaveLength(1);
  });

  it('keep the edges apart that join the same boxes', () => {
    const { svg } = draw('swimlane-beta\nsubgraph a\nA-->B-->A-->B\nend');
    const starts = Array.from(svg.matchAll(/<path d="(M[^A-Z]*)L/g), ([, start]) => start);
    expect(new Set(starts).size).toBe(3);
  });

  it('are crossed around one corner where nothing stands in the way', () => {
    const { svg } = draw('swimlane-beta\nsubgraph a\nA\nend\nsubgraph b\nB\nend\nA-- 글 -->B');
    const path = /<g class="dravik-edge" .*?<path d="([^"]*)"/.exec(svg)?.[1];
    expect(path?.replace(/[^A-Z]/g, '')).toBe('MLCL');
  });
});

/** A random graph whose loose nodes lie in a lane of their own. */
function randomLanes(seed: number) {
  const { nodes, edges, direction } = randomGraph(seed, 12 + (seed % 50));
  const lane = Object.assign(newCompoundNode(0, 0), { isGroup: true, padTop: 20, minW: 28 });
  const place = nodes.push(lane) - 1;
  for (const node of nodes) if (!node.isGroup && node.parent === -1) node.parent = place;
  return { nodes, edges, direction };
}

const options = { nodeSep: 40, edgeSep: 16, rankSep: 48, portSep: 20 };

const overlap = (one: CompoundNode, other: CompoundNode) =>
  Math.abs(one.x - other.x) < (one.w + other.w) / 2 - 0.01 &&
  Math.abs(one.y - other.y) < (one.h + other.h) / 2 - 0.01;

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
    return enclosingGroup(d, [], others, tokens) !== undefined;
  });
}

describe('layoutLanes', () => {
  it('keeps members inside their groups and everything else apart', { timeout: 20_000 }, () => {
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
          return !isRelated && overlap(node, other);
        });
        return [...isOut, ...met.map((other) => `${place} meets ${nodes.indexOf(other)}`)];
      });
      const numbers = [size.width, size.height, ...edges.flatMap(({ route }) => route)];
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
});
