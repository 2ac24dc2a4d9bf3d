import { expect, it } from 'vitest';

import { edgePath } from '../../layout/edge-path';
import { drawArrowEdge } from './edge-element';
import { compileStyles } from '../drawing/style-compiler';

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
