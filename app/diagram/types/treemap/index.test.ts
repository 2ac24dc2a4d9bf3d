import { expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { fallbackMeasurer } from '../../engine/measuring';
import { timeGrowth } from '../../engine/test-time-growth';
import type { ParseOptions, RenderOptions } from '../../engine/type-module';
import { typeModule } from '.';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

const draw = (source: string, options?: RenderOptions & ParseOptions) =>
  engine.render(source, { measurer: fallbackMeasurer, ...options }).svg;

/** Each tile with its series and the texts that stand in it. */
const tilesIn = (svg: string) =>
  Array.from(svg.matchAll(/dravik-(section|leaf)[^"]*" data-id="([^"]*)">(.*?)<\/g>/g), (match) => {
    const [, kind = '', id = '', inside = ''] = match;
    const texts = Array.from(inside.matchAll(/<text[^>]*>([^<]*)/g), ([, text]) => text);
    const series = /series-(\d)/.exec(inside)?.[1];
    return `${kind} ${id} ${series}: ${texts.join('|')}`;
  });

it('adds up sections and keeps the colour of the outermost', () => {
  const source =
    'treemap-beta\n"가"\n  "나": 1,000\n  "다"\n    "라" : 500\n"마", 600.5\n  "바": 700 %% 끝\n"사"\n  "빈": 0';
  expect(tilesIn(draw(source))).toEqual([
    'section 가 1: 가|1,500',
    'section 다 1: 다|500',
    'leaf 바 3: 바|700',
    'leaf 마 2: 마|600.5',
    'leaf 나 1: 나|1,000',
    'leaf 라 1: 라|500',
  ]);
});

it('names tiles that show no name, with the sections around them', () => {
  const small = '  "작은 것들"\n    "긴 이름이 있는 잎": 1\n    "둘째": 1';
  const svg = draw(`treemap\n"모두"\n  "큰 것": 90\n${small}`);
  expect(svg).toContain('<title>작은 것들 › 둘째</title>');
  expect(svg).not.toContain('<title>큰 것</title>');
});

it('breaks a name into lines before it cuts it', () => {
  const texts = (name: string) =>
    tilesIn(
      draw(`treemap\n"큰": 4\n"${name}": 1`, {
        maxWidth: 216,
        config: { treemap: { nodeHeight: 10 } },
      }),
    )[1]?.split(': ')[1];
  expect(texts('기차와 버스 타기')).toBe('기차와|버스|타기|1');
  expect(texts('기차와버스타기에든돈')).toMatch(/…\|1$/);
});

it('paints classes, wherever they are defined', () => {
  const source =
    'treemap\n"a": 1:::중요\n"b":::b\n "c": 1\nclassDef 중요 fill:#000,color:red;\nclassDef 중요 stroke:#fff';
  expect(draw(source)).toMatch(
    /series-1[^"]*" style="rx:var\(--_r\);fill:#000;stroke:#fff;"\/><text font-size="16" style="fill:red;"/,
  );
  expect(draw('treemap\n"a": 1:::중요\nclassDef 중요\n"b": 1')).toContain('data-id="b"');
});

it('follows its settings', () => {
  const svg = draw('treemap\n"a": 1234', {
    config: { treemap: { showValues: false, nodeWidth: 30, nodeHeight: 0, diagramPadding: 0 } },
  });
  expect(svg).toContain('viewBox="0 0 300 400"');
  expect(tilesIn(svg)).toEqual(['leaf a 1: a']);
});

it.each([
  ['treemap\nfoo', 'Expecting a node, a class definition, or a title but found `foo`.'],
  ['treemap\n"a": x', "Expecting token of type 'NUMBER2' but found `x`."],
  ['treemap\n"a":::', "Expecting token of type 'ID2' but found end of input."],
  ['treemap\n"a": -1', 'Lexical error on line 2'],
])('%j fails', (source, message) => {
  expect(() => draw(source)).toThrow(message);
});

it('stays quick with many rows', () => {
  const rows = (count: number) => `treemap${'\n"a": 1'.repeat(count)}`;
  expect(timeGrowth(500, (count) => draw(rows(count)))).toBeLessThan(9);
});
