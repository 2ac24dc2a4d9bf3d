import { expect, it } from 'vitest';

import type { DiagramLink } from '../engine/type-module';
import { edgePath } from '../layout/edge-path';
import type { Box, CompoundEdge, Route } from '../layout/records';
import { frameDrawing, layer } from './drawing-frame';
import { drawArrowEdge } from './edge-element';
import { emptyLabel } from './label-types';
import { markerLine } from './marker-geometry';
import { authorClasses, nodeElement } from './node-element';
import { clickable, internalLink } from './node-links';
import { endsBySide, spreadEnds } from './side-ends';
import { compileStyles } from './style-compiler';

it('puts content under a title, in the middle', () => {
  expect(frameDrawing(emptyLabel, 12, 8, 50.5, 20)).toEqual({
    width: 67,
    height: 36,
    dx: 8,
    dy: 8,
    title: '',
  });
  const title = {
    lines: [[{ text: 'T', style: 0, width: 70 }]],
    widths: [70],
    width: 70,
    height: 24,
    size: 16,
    lineHeight: 24,
  };
  const frame = frameDrawing(title, 12, 8, 50, 20);
  expect(frame).toMatchObject({ width: 86, height: 72, dx: 18, dy: 44 });
  expect(frame.title).toContain(' x="43" y="25.6"');
  expect(layer('a', '')).toBe('');
});

it('draws a node that can be clicked', () => {
  const links: DiagramLink[] = [];
  const click = { id: 'A', link: 'https://a.b/', linkTarget: '_top', tooltip: 'a<b' };
  const content = clickable('<rect/>', click, links, {});
  expect(content).toBe(
    '<a href="https://a.b/" target="_top" rel="noopener"><title>a&lt;b</title><rect/></a>',
  );
  expect(nodeElement(`x${authorClasses('default hot')}`, '"', 1.5, 2, content)).toContain(
    '<g class="dravik-node x hot" data-id="&quot;" transform="translate(1.5,2)"><a',
  );

  const label = internalLink('<text/>', '노트 "a"', 'B', links, {});
  expect(label).toMatch(
    /^<a class="internal-link" href="노트 &quot;a&quot;" rel="noopener" data-href="노트/,
  );
  expect(internalLink('<text/>', 'javascript:x', 'C', links, {})).toBe(
    '<a class="internal-link" data-href="javascript:x"><text/></a>',
  );
  expect(links.map(({ href, internal }) => [href, internal])).toEqual([
    ['https://a.b/', false],
    ['노트 "a"', true],
    ['javascript:x', true],
  ]);
  expect(internalLink('<text/>', 'x', 'D', links, { links: false })).toBe('<text/>');
});

it('draws edges so that they are seen on filled groups', () => {
  const edge = (y: number, style: string[] = []) => ({
    id: 'e',
    path: edgePath([0, 0, 0, 0, y, 0], undefined, 0, 7),
    startKind: 'none',
    endKind: 'arrow_point',
    style: compileStyles(style),
    dash: '3 4',
  });
  const groups = [{ box: [-10, -10, 10, 50] as const, shape: compileStyles(['fill:#000']).shape }];

  const plain = drawArrowEdge(edge(40), []);
  expect(plain.casing).toBe('');
  expect(plain.edge).toMatch(
    /^<g class="dravik-edge" data-id="e"><path d="M0,0L0,33" stroke-dasharray="3 4"/,
  );
  expect(plain.edge).toContain(' fill="var(--_l)"');

  const inside = drawArrowEdge(edge(40), groups);
  expect(inside.casing).toBe('');
  expect(inside.edge).toContain('data-id="e" stroke="var(--dravik-fg-on-dark,#fff)"');

  const across = drawArrowEdge(edge(90, ['stroke:red']), groups);
  expect(across.casing).toContain('<path d="M0,0L0,83"/>');
  expect(across.edge).toMatch(/data-id="e" style="stroke:red;".+ fill="red"/);
});

it('spreads the ends that meet on one side', () => {
  const boxes: Box[] = [
    { x: 100, y: 0, w: 80, h: 40 },
    { x: 50, y: 100, w: 40, h: 40 },
    { x: 150, y: 100, w: 40, h: 40 },
  ];
  const edge = (src: number, dst: number, route: Route): CompoundEdge => ({
    src,
    dst,
    minlen: 1,
    labelW: 0,
    labelH: 0,
    route,
    labelX: 0,
    labelY: 0,
  });
  const edges = [
    edge(0, 2, [100, 20, 0, 150, 80, 0]),
    edge(1, 0, [50, 80, 0, 100, 20, 0]),
    edge(0, 0, [100, 20, 0, 100, 20, 0]),
    edge(0, 1, []),
  ];
  const sides = endsBySide(edges, boxes);
  expect(sides.map(({ node, side, ends }) => [node, side, ends.map((end) => end.edge)])).toEqual([
    [0, 2, [1, 0]],
    [2, 0, [0]],
    [1, 0, [1]],
  ]);
  for (const side of sides) spreadEnds(side, boxes[side.node] ?? { x: 0, y: 0, w: 0, h: 0 }, 10);
  expect(edges.slice(0, 2).map(({ route }) => route)).toEqual([
    [105, 20, 0, 150, 80, 0],
    [50, 80, 0, 95, 20, 0],
  ]);
});

it('turns markers with their edge', () => {
  const foot = [
    [0, -6],
    [10, 0],
    [0, 6],
  ] as const;
  expect(markerLine(50, 50, 1, 0, foot)).toBe('M50,44L40,50L50,56');
  expect(markerLine(50, 50, 0, -1, foot)).toBe('M44,50L50,60L56,50');
});
