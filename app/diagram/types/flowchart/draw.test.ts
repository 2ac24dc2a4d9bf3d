import { describe, expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { fallbackMeasurer } from '../../engine/measuring';
import type { RenderOptions } from '../../engine/type-module';
import { typeModule } from './index';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

const draw = (source: string, options?: RenderOptions) =>
  engine.render(source, { measurer: fallbackMeasurer, ...options });

/** The middles of all nodes by their ids. */
const placesIn = (svg: string) =>
  Object.fromEntries(
    Array.from(
      svg.matchAll(
        /<g class="dravik-node [^>]* data-id="([^"]*)" transform="translate\((.*?),(.*?)\)"/g,
      ),
      ([, id = '', x, y]) => [id, [Number(x), Number(y)]],
    ),
  );

/** What is drawn for a node or a group. */
const elementOf = (svg: string, id: string) =>
  svg.slice(svg.indexOf(`data-id="${id}"`)).split('<g class="dravik-node ')[0] ?? '';

const count = (svg: string, part: string) => svg.split(part).length - 1;

describe('a row of boxes', () => {
  const source = 'flowchart LR\nA[시작] --> B[다음] --> C[끝]';

  it('stands side by side, and below each other in a narrow place', () => {
    const row = draw(source);
    expect(placesIn(row.svg)).toEqual({ A: [42, 32], B: [158, 32], C: [266, 32] });
    expect(count(row.svg, 'class="dravik-marker"')).toBe(2);

    const column = draw(source, { maxWidth: 200 });
    expect(placesIn(column.svg)).toEqual({ A: [42, 32], B: [42, 128], C: [42, 224] });
    const tighter = draw(source, { maxWidth: 200, autoDirection: false });
    expect([tighter.width, tighter.height]).toEqual([row.width - 24, row.height]);
    expect(draw(source, { maxWidth: 640 }).svg).toBe(row.svg);
  });

  it('takes spacing from the configuration, up to a limit', () => {
    const widthWith = (rankSpacing: unknown) =>
      draw(`---\nconfig: {flowchart: {rankSpacing: ${String(rankSpacing)}}}\n---\n${source}`).width;
    expect(widthWith(48)).toBe(draw(source).width);
    expect(widthWith(148) - widthWith(48)).toBe(200);
    expect(widthWith(9999)).toBe(widthWith(2000));
    expect(widthWith(-5)).toBe(widthWith(48));
  });
});

it('draws a model again without changing it', () => {
  const model = engine.parse(
    'graph TB\nsubgraph a\nsubgraph b\nA-->B\nend\nB-->C\nend\nC-->A\nA-->A\nstyle a fill:#123',
  );
  const first = engine.render(model, { measurer: fallbackMeasurer });
  expect(engine.render(model, { measurer: fallbackMeasurer })).toEqual(first);
});

describe('styles', () => {
  it('of classes named default or node reach all vertices, but no group', () => {
    const { svg } = draw('graph TB\nsubgraph g\nA\nend\nB\nclassDef default fill:#eee;');
    expect(elementOf(svg, 'A')).toContain('style="rx:var(--_r);fill:#eee;"');
    expect(elementOf(svg, 'B')).toContain('fill:#eee;');
    expect(elementOf(svg, 'g').split('<text')[0]).not.toContain('#eee');
  });

  it('of a group stay when an edge names it later', () => {
    const { svg } = draw(
      'graph TB\nsubgraph g\nA\nend\nclassDef dark fill:#000\nclass g dark\nstyle g stroke:red\nB-->g',
    );
    expect(elementOf(svg, 'g')).toContain('fill:#000;stroke:red;');
    expect(svg).toContain('class="dravik-cluster dark"');
    expect(placesIn(svg)).not.toHaveProperty('g');
  });

  it('give edges inside a filled group its ink, and so much of those across its border', () => {
    const { svg } = draw('graph TB\nsubgraph g\nA-->B\nend\nB-->C-->D\nstyle g fill:#000');
    expect(elementOf(svg, 'L_A_B_0')).toContain('stroke="var(--dravik-fg-on-dark,#fff)"');
    expect(count(elementOf(svg, 'L_B_C_0'), 'stroke="var(--dravik-fg-on-dark,#fff)"')).toBe(1);
    expect(elementOf(svg, 'L_C_D_0')).not.toContain('on-dark');
  });

  it('stop where there are too many to hold', () => {
    const nodes = Array.from({ length: 2000 }, (_, id) => `n${id}`).join('\n');
    const source = `graph TB\nclassDef default ${'a:b,'.repeat(3000)}a:b\n${nodes}`;
    expect(() => draw(source)).toThrow('Flowchart applies too many style declarations.');
  });
});

describe('links', () => {
  const source =
    'graph TB\nA[노트 가]:::internal-link\nB\nC\nclick B "https://vesk.app" "누르면 <열린다>" _blank\n' +
    'click C "javascript:alert(1)"';

  it('are drawn and told to the host', () => {
    const { svg, links } = draw(source);
    expect(links).toEqual([
      { id: 'A', href: '노트 가', internal: true },
      { id: 'B', href: 'https://vesk.app/', internal: false },
    ]);
    expect(elementOf(svg, 'A')).toContain('data-href="노트 가"');
    expect(elementOf(svg, 'B')).toContain(
      '<a href="https://vesk.app/" target="_blank" rel="noopener"><title>누르면 &lt;열린다&gt;</title>',
    );
    expect(elementOf(svg, 'C')).not.toContain('<a ');
    expect(draw(source, { links: false }).links).toEqual([]);
  });
});

it('lets no label, id or picture bring markup along', () => {
  const { svg } = draw(
    'graph TB\nA["<script>alert(1)</script><img src=x onerror=alert(1)> &lt;b&gt;"] -- "<svg/onload=x>" --> ' +
      'B@{ img: "javascript:x", label: "<a href=\'javascript:x\'>y</a>" }\n' +
      'C@{ img: "https://vesk.app/a.png", w: 5000 }',
  );
  expect(svg).not.toMatch(/<script|<img|onerror=|<svg\/|javascript:/);
  expect(svg).toContain('&lt;b&gt;');
  expect(elementOf(svg, 'C')).toContain('width="80" height="80" preserveAspectRatio="none"');
});

describe('groups', () => {
  const body = 'subgraph g[묶음]\nA-->B\nsubgraph h\nC\nend\nend\nD-->A\nC-->D\nA-->C';

  it('hold their members, and stand for them when collapsed', () => {
    const open = draw(`graph TB\n${body}`);
    expect(Object.keys(placesIn(open.svg))).toEqual(['A', 'B', 'C', 'D']);
    expect(count(open.svg, 'class="dravik-cluster"')).toBe(2);

    const closed = draw(`graph TB\n${body}\ng@{ view: collapsed }`);
    expect(Object.keys(placesIn(closed.svg))).toEqual(['g', 'D']);
    expect(elementOf(closed.svg, 'g')).toContain('묶음');
    expect(count(closed.svg, 'class="dravik-edge"')).toBe(2);
  });

  it('that lead to one node stand in their order', () => {
    const group = (id: number) => `subgraph g${id}\na${id}-->b${id}\nend\n`;
    const source = `${[1, 2, 3].map(group).join('')}b1-->c\nb2-->c\nb3-->c`;
    const { svg } = draw(`graph TD\n${source}`);
    const places = ['a1', 'a2', 'a3'].map((id) =>
      Number(/translate\(([^,]*)/.exec(elementOf(svg, id))?.[1]),
    );
    expect(places).toEqual(places.toSorted((one, other) => one - other));
  });

  it('that name each other are drawn once', () => {
    const { svg } = draw('graph TB\nsubgraph a\nb\nx\nend\nsubgraph b\na\ny\nend');
    expect(count(svg, 'class="dravik-cluster"')).toBe(2);
  });
});

it('leaves room for edges that lead back to their node', () => {
  const width = (source: string) => draw(source).width;
  expect(width('graph TB\nA-->A') - width('graph TB\nA')).toBe(52);
  const group = 'graph TB\nsubgraph g\nA\nend';
  expect(width(`${group}\ng-->g`)).toBeGreaterThan(width(group) + 20);
});

it('puts the title above and tells what the drawing is about', () => {
  const source = 'graph TB\naccTitle: 흐름 <가>\naccDescr {\n  하나\n  둘\n}\nA';
  const plain = draw(source);
  const titled = draw(`---\ntitle: 아주 길고도 긴 제목\n---\n${source}`);
  expect(titled.height - plain.height).toBe(36);
  expect(titled.width).toBeGreaterThan(plain.width);
  expect(titled.svg).toContain('class="dravik-title"');
  expect(plain.svg).toContain('>흐름 &lt;가&gt;</title>');
  expect(plain.svg).toContain('>하나\n둘</desc>');
});
