import { describe, expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { fallbackMeasurer } from '../../engine/measuring';
import type { RenderOptions } from '../../engine/type-module';
import { typeModule } from '.';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

const draw = (source: string, settings = '', options?: RenderOptions) =>
  engine.render(`---\nconfig: {cynefin: {${settings}}}\n---\ncynefin-beta ${source}`, {
    measurer: fallbackMeasurer,
    ...options,
  });

const contents = (svg: string) =>
  Array.from(svg.matchAll(/<t(?:ext|span)[^>]*>([^<]+)/g), ([, content]) => content);
const pathOf = (svg: string, id: string) =>
  new RegExp(`data-id="${id}"><path d="([^"]*)"`).exec(svg)?.[1] ?? '';

it('says what the domains are, and holds what was found in them', () => {
  const { svg, width, height } = draw('title 할 일\ncomplex "하나"\n"둘"\nclear\n\ncomplex \'셋\'');
  expect([width, height]).toEqual([656, 440 + 16 + 24 + 12]);
  expect(contents(svg)).toEqual([
    '할 일',
    ...['Complex', 'Probe → Sense → Respond', 'Emergent Practices', '셋'],
    ...['Complicated', 'Sense → Analyse → Respond', 'Good Practices'],
    ...['Chaotic', 'Act → Sense → Respond', 'Novel Practices'],
    ...['Clear', 'Sense → Categorise → Respond', 'Best Practices'],
    ...['Confusion', 'Disorder'],
  ]);
  const bare = contents(draw('', 'showDomainDescriptions: false').svg);
  expect(bare).toEqual(['Complex', 'Complicated', 'Chaotic', 'Clear', 'Confusion']);
});

it('shows three things of a confusion, and all of the others', () => {
  const items = '"a" "b" "c" "d" "e"';
  const texts = contents(draw(`complex ${items} confusion ${items}`).svg);
  expect(texts.filter((text) => text === 'e')).toHaveLength(1);
  expect(texts.at(-1)).toBe('+2 more');
});

it('draws its borders the same each time, unless asked for others', () => {
  const border = (settings = '', options?: RenderOptions) =>
    /dravik-cynefin-boundaries.*?d="([^"]*)"/.exec(draw('', settings, options).svg)?.[1];
  expect(border('', { idPrefix: 'b' })).toBe(border());
  expect(border('seed: 2')).not.toBe(border());
  expect(border('boundaryAmplitude: 60')).toBe(border());
  expect(border('boundaryAmplitude: 0')).toMatch(/^M320,0(?:C320,[\d.]+ 320,[\d.]+ 320,[\d.]+)+$/);
});

describe('transitions', () => {
  const peak = (path: string) => Number(/Q[\d.]+,([\d.]+)/.exec(path)?.[1]);

  it('bow away from the middle, each further than the one before', () => {
    const { svg } = draw(
      'complex --> complicated\ncomplicated --> complex\nchaotic --> clear\nclear --> clear',
    );
    const there = peak(pathOf(svg, 'complex-complicated'));
    const back = peak(pathOf(svg, 'complicated-complex'));
    expect(there).toBeLessThan(110);
    expect(back).toBeLessThan(there);
    expect(peak(pathOf(svg, 'chaotic-clear'))).toBeGreaterThan(330);
    expect(svg).not.toContain('clear-clear');
  });

  it('pass the ellipse in the middle on both sides', () => {
    const { svg } = draw('complex --> clear\nclear --> complex');
    const bends = ['complex-clear', 'clear-complex'].map((id) =>
      Number(/Q([\d.]+)/.exec(pathOf(svg, id))?.[1]),
    );
    expect(Math.min(...bends)).toBeLessThan(320 - 88);
    expect(Math.max(...bends)).toBeGreaterThan(320 + 88);
  });

  it('run over the texts when their labels are too long to stand between them', () => {
    const topOf = (label: string) =>
      peak(pathOf(draw(`complex --> complicated : "${label}"`).svg, 'complex-complicated'));
    expect(topOf('긴 말을 여기에 적어 두면 어디로 갈까')).toBeLessThan(topOf('말') - 20);
  });
});

it.each([
  ['Complex "a"', 'Lexical error on line 4.'],
  ['clearly', 'Lexical error on line 4.'],
  ['"a"', 'Expecting a domain, a transition, a title, or a line break but found `"a"`.'],
  ['clear --> "a"', 'Expecting token of type \'DOMAIN_NAME\' but found `"a"`.'],
  ['clear --> complex : complex', "Expecting token of type 'STRING' but found `complex`."],
  ['clear --> complex "a"', 'Expecting a line break or the end of input but found `"a"`.'],
])('%j fails', (source, message) => {
  expect(() => draw(source)).toThrow(message);
});
