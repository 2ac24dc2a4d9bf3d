import { expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { fallbackMeasurer } from '../../engine/measuring';
import type { RenderOptions } from '../../engine/type-module';
import { typeModule } from '.';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

const draw = (source: string, options?: RenderOptions) =>
  engine.render(source, { measurer: fallbackMeasurer, ...options });

const contents = (svg: string) =>
  Array.from(svg.matchAll(/<t(?:ext|span)[^>]*>([^<]+)/g), ([, content]) => content);

it('draws slices with percentages and a legend in the order of the source', () => {
  const { svg } = draw('pie showData title 동물\n"개 #amp; 고양이": 3\n  \'토끼\' : 1\n"토끼": 9');
  expect(contents(svg)).toEqual(['동물', '75%', '25%', '개 &amp; 고양이 [3]', '토끼 [1]']);
  expect(svg.match(/data-id="[^"]*"/g)).toHaveLength(4);
});

it('leaves the place of a tiny slice empty, but names it', () => {
  const { svg } = draw('pie\n"a": 0.5\n"b": 99.5');
  expect(contents(svg)).toEqual(['100%', 'a', 'b']);
  // The second slice begins where the first one ends.
  expect(svg).toContain('d="M0,0L3.77,-119.94A');
  expect(draw('pie\n"a": -0').svg).toContain('fill="none" stroke="var(--_b)"');
});

it('paints every slice like its place in the legend, and like no other', () => {
  const sections = Array.from({ length: 20 }, (_, index) => `"${index}": 5`);
  const { svg } = draw(`pie\n${sections.join('\n')}`);
  const paints = Array.from(svg.matchAll(/ fill="var\(--dravik-series[^/]*/g), ([paint]) => paint);
  expect(paints.slice(0, 20)).toEqual(paints.slice(20));
  expect(new Set(paints).size).toBe(20);
});

it('draws one section as a full disc, or as a ring', () => {
  const disc = 'M0,-120A120,120 0 0 1 0,120A120,120 0 0 1 0,-120Z';
  expect(draw('pie\n"a": 1').svg).toContain(`d="${disc}"`);
  const ring = (hole: number) => draw(`---\nconfig: {pie: {donutHole: ${hole}}}\n---\npie\n"a": 1`);
  expect(ring(0.5).svg).toContain(`d="${disc}M0,-60A60,60 0 0 0 0,60A60,60 0 0 0 0,-60Z"`);
  expect(ring(0.95).svg).toContain(`d="${disc}"`);
});

it('moves the legend below a narrow pie before it shrinks it', () => {
  const source = 'pie\n"a": 1\n"b": 1';
  const natural = draw(source);
  const below = draw(source, { maxWidth: natural.width - 1 });
  expect([below.width, below.height]).toEqual([256, natural.height + 20 + 52]);
  expect(draw(source, { maxWidth: 200 }).width).toBe(200);
  expect(draw(source, { maxWidth: 50 }).width).toBe(156);
});

it('sets thin neighbours apart outside the pie', () => {
  const { svg } = draw(`pie\n"a": 94\n${['b', 'c', 'd'].map((name) => `"${name}": 2`).join('\n')}`);
  const places = Array.from(svg.matchAll(/<text x="([^"]*)" y="([^"]*)">2%/g), ([, x, y]) => [
    Number(x),
    Number(y),
  ]);
  expect(places).toHaveLength(3);
  for (const [index, [x = 0, y = 0]] of places.entries()) {
    for (const [otherX = 0, otherY = 0] of places.slice(index + 1)) {
      expect(Math.abs(x - otherX) > 20 || Math.abs(y - otherY) > 14).toBe(true);
    }
  }
});

it.each([
  ['pie\n"a": -1', '"a" has invalid value: -1. Negative values are not allowed in pie charts.'],
  ['pie\nshowData', 'Expecting a section, a title, or a line break but found `showData`.'],
  ['pie\n"a" 5', "Expecting token of type ':' but found `5`."],
  ['pie\n"a":', "Expecting token of type 'NUMBER_PIE' but found `\n`."],
  ['pie\n"a": 5 "b": 6', 'Expecting a line break or the end of input but found `"b"`.'],
  ['pie\n"a": 12.', 'Lexical error on line 2. Unrecognized text.\n"a": 12.\n------^'],
  ['pie\n€', 'Lexical error on line 2. Unrecognized text.\n€\n^'],
])('%j fails', (source, message) => {
  expect(() => draw(source)).toThrow(message);
});
