import { expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { fallbackMeasurer } from '../../engine/measuring';
import { quickestRun } from '../../engine/test-time-growth';
import type { RenderOptions } from '../../engine/type-module';
import { typeModule } from './index';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

const draw = (source: string, options?: RenderOptions) =>
  engine.render(`flowchart TB\n${source}`, { measurer: fallbackMeasurer, ...options });

it('draws an inner group over the outer one, whichever was written first', () => {
  const { svg } = draw(
    'subgraph 밖\n안\nend\nsubgraph 안\nA --> B\nend\nstyle 밖 fill:#e3f2fd\nstyle 안 fill:#fff3cd',
  );
  expect(svg.indexOf('data-id="밖"')).toBeLessThan(svg.indexOf('data-id="안"'));
});

it('gives the title of a filled group that an edge crosses the colours of its ground', () => {
  const { svg } = draw(
    'A --> C\nsubgraph G [고객 한 사람]\nC\nend\nstyle G fill:#D6EBFF,color:#333',
  );
  const title = svg.slice(svg.indexOf('class="dravik-cluster-title"'));
  expect(title).toMatch(/^[^>]+><text fill="none" stroke="#D6EBFF"/);
  expect(title).toContain('<text class="dravik-cluster-label" fill="var(--_m)" style="fill:#333;"');
  const nested = draw(
    'A --> C\nsubgraph G\nsubgraph H [고객 한 사람]\nC\nend\nend\nstyle G fill:#D6EBFF',
  );
  const ink = 'var(--dravik-fg-on-light,#1f1f1f)';
  expect(nested.svg).toContain(`stroke="color-mix(in srgb,${ink} 8%,#D6EBFF)"`);
  expect(nested.svg).toContain(`class="dravik-cluster-label" fill="${ink}"`);
});

it('measures text in the font that its style sets', () => {
  const width = (styles: string) =>
    Number(/<rect x="[^"]*" y="[^"]*" width="([^"]*)"/.exec(draw(`A[ADC]\n${styles}`).svg)?.[1]);
  expect(width('style A font-size:3em')).toBeCloseTo(36 + 3 * (width('') - 36), 1);
  expect(width('style A font-family:monospace')).toBeCloseTo(36 + 3 * 0.6 * 16);
  expect(width('style A letter-spacing:4px')).toBe(width(''));
});

it('wraps the labels of many edges when the drawing is too wide', () => {
  const source = 'A -->|분실물 신고와 사진 보내기| B\n'.repeat(8);
  expect(draw(source).width).toBeGreaterThan(1500);
  expect(draw(source, { maxWidth: 600 }).width).toBeLessThan(1000);
});

it.each([
  ['#fff', 'var(--dravik-fg-on-light,#1f1f1f)'],
  ['white', 'var(--dravik-fg-on-light,#1f1f1f)'],
  ['#333', 'var(--dravik-fg-on-dark,#fff)'],
  ['#c33', 'var(--_bg)'],
  ['red', 'var(--_bg)'],
])('puts a label in %s on a plate where it can be read', (colour, plate) => {
  const { svg } = draw(`A -->|예| B\nlinkStyle 0 color:${colour}`);
  expect(svg).toContain(`rx="3" fill="${plate}"`);
});

it('draws few boxes with very many edges before anybody waits', () => {
  const links = Array.from({ length: 1080 }, (_, edge) => {
    const from = edge % 135;
    return `n${from} --> n${(from * 7 + edge * 13 + 1) % 135}`;
  });
  expect(quickestRun(1000, () => draw(links.join('\n')))).toBeLessThan(1000);
});
