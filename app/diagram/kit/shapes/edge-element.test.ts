import { expect, it } from 'vitest';

import { edgePath } from '../../layout/edge-path';
import { testRoute } from '../../layout/test-route';
import { drawArrowEdge } from './edge-element';
import { compileStyles } from '../drawing/style-compiler';

it('draws edges so that they are seen on filled groups', () => {
  const edge = (y: number, style: string[] = []) => ({
    id: 'e',
    path: edgePath(testRoute([0, 0, 0, 0, y, 0]), undefined, 0, 7),
    startKind: 'none',
    endKind: 'arrow_point',
    style: compileStyles(style),
    dash: '3 4',
  });
  const filled = (fill: string) => [
    { box: [-10, -10, 10, 50] as const, shape: compileStyles([`fill:${fill}`]).shape },
  ];
  const groups = filled('#000');

  const plain = drawArrowEdge(edge(40), []);
  expect(plain.casing).toBe('');
  expect(plain.edge).toMatch(
    /^<g class="dravik-edge" data-id="e"><path d="M0,0L0,33" stroke-dasharray="3 4"/,
  );
  expect(plain.edge).toContain(' fill="var(--_l)"');

  const inside = drawArrowEdge(edge(40), groups);
  expect(inside.casing).toBe('');
  expect(inside.edge).toContain('data-id="e" stroke="var(--dravik-fg-on-dark,#fff)"');

  const across = drawArrowEdge(edge(90), groups);
  expect(across.casing).toBe('');
  expect(across.edge).toContain(
    '<path class="dravik-stretch" d="M0,0L0,50" stroke="var(--dravik-fg-on-dark,#fff)" stroke-dasharray="3 4" stroke-dashoffset="0"/>' +
      '<path class="dravik-stretch" d="M0,50L0,83" stroke-dasharray="3 4" stroke-dashoffset="50"/>',
  );
  expect(across.edge).toMatch(/class="dravik-marker"[^>]+ fill="var\(--_l\)"/);

  const coloured = drawArrowEdge(edge(90, ['stroke:red']), groups);
  expect(coloured.edge).toMatch(
    /data-id="e" style="stroke:red;"><path [^>]+><path [^>]+ fill="red"/,
  );

  expect(drawArrowEdge(edge(90), filled('color-mix(in srgb, red, blue)')).casing).toContain(
    '<path d="M0,0L0,83"/>',
  );
});
