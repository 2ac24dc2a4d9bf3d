import { expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { fallbackMeasurer } from '../../engine/measuring';
import type { RenderOptions } from '../../engine/type-module';
import { typeModule } from '.';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

const draw = (source: string, options?: RenderOptions) =>
  engine.render(source, { measurer: fallbackMeasurer, ...options });

/** What stands in a layer of the drawing. */
const layerOf = (svg: string, name: string) =>
  new RegExp(`<g class="${name}"[^>]*>(.*?)</g>`).exec(svg)?.[1] ?? '';
const textsIn = (svg: string) => Array.from(svg.matchAll(/>([^<>]+)</g), ([, text]) => text);
const barsIn = (svg: string) =>
  Array.from(
    svg.matchAll(/<rect x="([^"]*)" y="([^"]*)" width="([^"]*)" height="([^"]*)"\/>/g),
    ([, x, y, width, height]) => ({
      left: Number(x),
      top: Number(y),
      right: Number(x) + Number(width),
      bottom: Number(y) + Number(height),
    }),
  );

const withValues = '---\nconfig: {xyChart: {showDataLabel: true}}\n---\n';

it('grows bars from 0 to both sides, side by side, with their values', () => {
  const { svg } = draw(`${withValues}xychart\nx-axis [a, b]\nbar [-5, 5, 9]\nbar [2.5]`);
  const [down, up, beside, ...more] = barsIn(svg);
  expect(more).toEqual([]);
  expect(up?.bottom).toBeCloseTo(down?.top ?? 0, 1);
  expect(beside?.bottom).toBeCloseTo(down?.top ?? 0, 1);
  expect((beside?.left ?? 0) - (down?.right ?? 0)).toBeCloseTo(2, 1);
  expect(textsIn(layerOf(svg, 'dravik-data-labels'))).toEqual(['-5', '5', '2.5']);
});

it('lays the bars down when the header or the settings say so', () => {
  const lying = '---\nconfig: {xyChart: {chartOrientation: horizontal}}\n---\n';
  const isLying = (source: string) => {
    const [one, other] = barsIn(draw(`${source}\nx-axis [a, b]\nbar [1, 2]`).svg);
    return one?.left === other?.left;
  };
  expect(isLying('xychart horizontal')).toBe(true);
  expect(isLying('xychart Horizontal')).toBe(false);
  expect(isLying(`${lying}xychart`)).toBe(true);
  expect(isLying(`${lying}xychart-beta vertical`)).toBe(false);
});

it.each([
  ['2020 --> 2024', 'line [1, 2, 1, 2, 1]', ['2020', '2021', '2022', '2023', '2024']],
  ['2023 --> 2024', 'bar [1, 2]', ['2023', '2024']],
])('names the years of %s, but no half ones', (axis, plot, years) => {
  const { svg } = draw(`xychart\nx-axis ${axis}\ny-axis 0 --> 2\n${plot}`);
  const texts = textsIn(layerOf(svg, 'dravik-axis-labels'));
  expect(texts.filter((text) => text?.startsWith('20'))).toEqual(years);
});

it('cuts a line where it leaves the range of the values', () => {
  const { svg } = draw('xychart\ny-axis 0 --> 10\nline [5 "a", 15 "b", 5, 10, 10 "c"]');
  const line = layerOf(svg, 'dravik-series dravik-line');
  expect(line.match(/M/g)).toHaveLength(2);
  expect(line.match(/<circle/g)).toHaveLength(4);
  expect(textsIn(layerOf(svg, 'dravik-point-labels'))).toEqual(['a', 'c']);
});

it('finds a label a place where no line runs through it', () => {
  const { svg } = draw('xychart\nline [1 "첫날에 잰 값", 2, 3, 4, 5, 6, 7]');
  const [, first = 0] = /<circle cx="[^"]*" cy="([^"]*)"/.exec(svg) ?? [];
  const [, label = 0] =
    /<text x="[^"]*" y="([^"]*)"/.exec(layerOf(svg, 'dravik-point-labels')) ?? [];
  expect(Number(first) - Number(label)).toBeGreaterThan(16);
});

it('names its plots beside the chart, as many as there is room for', () => {
  const plots = (count: number) => `xychart\n${'line "가" [1]\n'.repeat(count)}bar [2]`;
  const legendRows = (source: string) => draw(source).svg.match(/dravik-legend-item/g)?.length;
  expect(legendRows(plots(2))).toBe(2);
  expect(legendRows(plots(40))).toBe(18);
  expect(legendRows(plots(0))).toBeUndefined();
  const beside = draw(plots(2), { maxWidth: 600 });
  const below = draw(plots(2), { maxWidth: 240 });
  expect([beside.height, below.height]).toEqual([429, 300 + 2 * 26 + 8]);
});

it('is made lower with its width, but keeps the names of lying bars', () => {
  const source = 'xychart\nx-axis [a, b, c, d, e, f, g, h, i, j, k]\nbar [1]';
  expect(draw(source, { maxWidth: 400 })).toMatchObject({ width: 400, height: 300 });
  expect(draw(source, { maxWidth: 100 }).width).toBe(240);
  const lying = draw(source.replace('xychart', 'xychart horizontal'), { maxWidth: 400 });
  expect(lying.height).toBeGreaterThan(300);
  expect(textsIn(layerOf(lying.svg, 'dravik-axis-labels'))).toContain('k');
});

it('finds room for the names of all bars: in one row, in two, or turned', () => {
  const names = (count: number, name: string) =>
    Array.from({ length: count }, (_, index) => `${name}${index}`);
  const look = (written: readonly string[]) => {
    const axis = written.map((name) => `"${name}"`).join(', ');
    const { svg } = draw(`xychart\nx-axis [${axis}]\nbar [1]`, { maxWidth: 294 });
    // A turned name stands in a group of its own.
    const [labels = ''] =
      /<g class="dravik-axis-labels".*?(?=<g class="dravik|<\/svg>)/.exec(svg) ?? [];
    const shown = textsIn(labels).filter((text) => written.includes(text ?? ''));
    const rows = new Set(
      Array.from(labels.matchAll(/y="([^"]*)"[^>]*>(?=[가-힢])/g), ([, y]) => y),
    );
    return [shown.length, rows.size, labels.includes('rotate(-90)')];
  };
  expect(look(names(4, '달'))).toEqual([4, 1, false]);
  expect(look(names(10, '달'))).toEqual([10, 2, false]);
  expect(look(names(12, '광역시에'))).toEqual([12, 1, true]);
  expect(look(names(60, '날'))).toEqual([expect.any(Number), 1, false]);
});

const statements =
  "'title', 'X_AXIS', 'Y_AXIS', 'LINE', 'BAR', 'acc_title', 'acc_descr', 'acc_descr_multiline_value'";

it.each([
  ['xychart\ntitle Line chart', "Expecting 'STR', 'ALPHA', 'NUM', got 'LINE'"],
  ['xychart\ntitle ""', "Expecting 'STR', 'ALPHA', 'NUM', got 'NEWLINE'"],
  ['xychart\ntitle "a', 'Expecting ' + statements + ", got 'STR'"],
  ['xychart\nhorizontal', `Expecting ${statements}, got 'CHART_ORIENTATION'`],
  ['xychart\ny-axis', "Expecting 'NUMBER_WITH_DECIMAL', got 'NEWLINE'"],
  ['xychart\ny-axis a 1 2', "Expecting 'ARROW_DELIMITER', got 'NUMBER_WITH_DECIMAL'"],
  ['xychart\nline [1,\n2]', "Expecting 'NUMBER_WITH_DECIMAL', got 'NEWLINE'"],
  ['xychart\nline [1 2]', "Expecting 'SQUARE_BRACES_END', got 'NUMBER_WITH_DECIMAL'"],
  ['xychart\nx-axis [월]', 'Lexical error on line 2. Unrecognized text.\nx-axis [월]\n--------^'],
  ['xychart\nx-axis 1 --> 3', 'No Plot to render, please provide a plot with some data'],
])('%j fails', (source, message) => {
  expect(() => draw(source)).toThrow(message);
});
