import { describe, expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { fallbackMeasurer } from '../../engine/measuring';
import { timeGrowth } from '../../engine/test-time-growth';
import type { RenderOptions } from '../../engine/type-module';
import { typeModule } from '.';
import { buildWardleyMap } from './map-builder';
import { parseWardley } from './parser';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

const draw = (source: string, options?: RenderOptions) =>
  engine.render(`wardley-beta\n${source}`, { measurer: fallbackMeasurer, ...options });

const parse = (source: string) =>
  buildWardleyMap(parseWardley(`wardley-beta\n${source}\n`), undefined);

describe('statements', () => {
  it('place components by visibility and evolution', () => {
    const { nodes } = parse(
      'anchor 손님 [1.0, 0.5]\ncomponent 차 한 잔 (새것) [0.25, 0.75] label [-12, 8] (buy) inertia\n' +
        'component "note 1" [0.0, 0.0] (inertia)',
    );
    expect([...nodes.values()]).toMatchObject([
      { id: '손님', kind: 'anchor', x: 50, y: 100 },
      {
        id: '차 한 잔 (새것)',
        x: 75,
        y: 25,
        labelOffset: { x: -12, y: 8 },
        strategy: 'buy',
        inertia: true,
      },
      { id: 'note 1', x: 0, y: 0, inertia: true, strategy: undefined },
    ]);
  });

  it('link pipeline components by their labels, unless a component has that name', () => {
    const { nodes, links, pipelines } = parse(
      'component 화면 [0.5, 0.5]\ncomponent 빛 [0.1, 0.9]\npipeline 화면 {\n\n  component 벽 [0.2]\n' +
        '  component 빛 [0.7] label [1, 2]\n}\n벽 -> 빛\n화면_빛 > 벽',
    );
    expect(pipelines).toEqual([{ nodeId: '화면', componentIds: ['화면_벽', '화면_빛'] }]);
    expect(nodes.get('화면_빛')).toMatchObject({ label: '빛', x: 70, y: 50 });
    expect(links).toMatchObject([
      { source: '화면_벽', target: '빛' },
      { source: '화면_빛', target: '화면_벽' },
    ]);
  });

  it.each([
    ['a -> b', { flow: undefined, label: '', dashed: false }],
    ['a-->b ; 두 번', { source: 'a', target: 'b', label: '두 번' }],
    ['a -.-> b', { dashed: true }],
    ["a +'돈'> b ; 말", { flow: 'forward', label: '돈' }],
    ["a +''< b ; 말", { flow: 'backward', label: '말' }],
    ["a +<> +'돈'> b", { flow: 'bidirectional', label: '돈' }],
    ['a > b +<', { flow: 'backward' }],
  ])('%s', (source, link) => {
    expect(parse(source).links).toMatchObject([link]);
  });

  it('name the stages, with a boundary or a second name', () => {
    expect(parse('evolution a@0.2 / b -> "c d" -> e@1.0').axes).toEqual({
      stages: ['a / b', 'c d', 'e'],
      boundaries: [0.2, 1],
    });
  });
});

it.each([
  ['component a [1, 0.5]', "Expecting token of type 'WARDLEY_NUMBER' but found `1`."],
  ['component a [1.2, 0.5]', 'Component "a" lies outside the map: 1.2 is not between 0 and 1.'],
  ['component [0.2, 0.5]', 'Expecting a name but found `[`.'],
  ['component notebook [0.2, 0.5]', 'Expecting a name but found `note`.'],
  ['a -> b -> c', 'Expecting a line break or the end of input but found `->`.'],
  ['pipeline a {\ncomponent b [0.1]\n}', 'Pipeline "a" must reference an existing component'],
  ['component a [0.1, 0.1]\npipeline a { component b [0.1] }', "Expecting token of type 'NEWLINE'"],
  ['[', 'Expecting a statement but found `[`.'],
  ['a € b', 'Lexical error on line 2.'],
])('%j fails', (source, message) => {
  expect(() => draw(source)).toThrow(message);
});

it('reads long names in linear time', () => {
  expect(timeGrowth(5000, (n) => parse(`${'가 '.repeat(n)}-> 나`))).toBeLessThan(10);
});

describe('the drawing', () => {
  it('keeps the sizes within their limits', () => {
    expect(draw('').svg).toContain('d="M0,0V504H804"');
    expect(draw('size [100, 99999]').svg).toContain('d="M0,0V9904H104"');
    const narrow = draw('', { maxWidth: 400 });
    expect(narrow.width).toBeLessThanOrEqual(400);
    expect(narrow.svg).toMatch(/M0,0V378H3/);
  });

  it('begins lines at the outlines, and leaves out those between nodes that touch', () => {
    const { svg } = draw(
      'component a [0.5, 0.25]\ncomponent b [0.5, 0.75] (build)\ncomponent c [0.5, 0.251]\na -> b\na -> c\nb -> x',
    );
    expect(
      Array.from(svg.matchAll(/dravik-edge" data-id="([^"]*)"><path d="([^"]*)"/g), ([, id, d]) => [
        id,
        d,
      ]),
    ).toEqual([['a-b', 'M207,252L591,252']]);
  });

  it('puts a label where no line runs', () => {
    const component = (name: string, x: number, y: number) => `component ${name} [${y}, ${x}]\n`;
    const labelOf = (svg: string, id: string) =>
      new RegExp(`data-id="${id}">.*?<text[^>]* x="([\\d.]+)" y="([\\d.]+)"`)
        .exec(svg)
        ?.slice(1)
        .map(Number) ?? [];
    const source = component('a', 0.5, 0.5) + component('b', 0.8, 0.8) + component('c', 0.8, 0.2);
    expect(labelOf(draw(source).svg, 'a')).toEqual([410, 244]);
    const [x = 0, y = 0] = labelOf(draw(`${source}a -> b\na -> c`).svg, 'a');
    expect(x).toBeLessThan(402);
    expect(y).toBeLessThan(252);
  });

  it('shows where a component goes, unless it is there', () => {
    const trends = draw(
      'component a [0.5, 0.5]\nevolve a 0.8\nevolve a 0.5\nevolve b 0.1',
    ).svg.match(/<g class="dravik-wardley-trend".*?<\/g>/g);
    expect(trends?.map((trend) => trend.includes('dravik-marker'))).toEqual([true, false]);
  });

  it('lists annotations in the order of their numbers, at the first place given', () => {
    const { svg } = draw(
      'annotations [0.5, 1]\nannotations [0.1, 0]\nannotation 2, [0.1, 0.1] "둘"\nannotation 1, [0.2, 0.2] "하나"',
    );
    const list = /dravik-wardley-annotations.*/.exec(svg)?.[0] ?? '';
    expect(Array.from(list.matchAll(/>(\d\. [^<]*)</g), ([, text]) => text)).toEqual([
      '1. 하나',
      '2. 둘',
    ]);
    // Moved in from the right border.
    expect(list).toMatch(/<rect x="7\d\d(?:\.\d+)?" y="252"/);
  });
});
