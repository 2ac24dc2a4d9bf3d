import { expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { fallbackMeasurer } from '../../engine/measuring';
import { timeGrowth } from '../../engine/test-time-growth';
import type { RenderOptions } from '../../engine/type-module';
import { lexQuadrantChart } from './lexer';
import { typeModule } from '.';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

const draw = (source: string, options?: RenderOptions) =>
  engine.render(source, { measurer: fallbackMeasurer, ...options });

const textsIn = (svg: string) => Array.from(svg.matchAll(/>([^<>]+)</g), ([, text]) => text);
/** The middles of the points, by their names, and what else is said of them. */
const pointsIn = (svg: string) =>
  new Map(
    Array.from(
      svg.matchAll(/data-id="([^"]*)" cx="([^"]*)" cy="([^"]*)" r="([^"]*)"([^/]*)\/>/g),
      ([, id = '', x, y, radius, rest]) => [
        id,
        { x: Number(x), y: Number(y), radius: Number(radius), rest },
      ],
    ),
  );
/** Where the label of a point stands. */
const labelPlace = (svg: string, text: string) => {
  const [, x, y] = new RegExp(`x="([^"]*)" y="([^"]*)"[^>]*>${text}<`).exec(svg) ?? [];
  return { x: Number(x), y: Number(y) };
};

it('places points by their coordinates in four quadrants', () => {
  const { svg } = draw('quadrantChart\na: [0, 0]\nb: [1, 1]\nc: [0.5, 0.25]');
  const points = pointsIn(svg);
  expect(points.get('a')).toMatchObject({ x: 8, y: 492, radius: 5 });
  expect(points.get('b')).toMatchObject({ x: 492, y: 8 });
  expect(points.get('c')).toMatchObject({ x: 250, y: 371 });
  expect(svg.match(/dravik-quadrant"/g)).toHaveLength(4);
});

it('names the ends of the axes', () => {
  const { svg } = draw(
    'quadrantChart\nx-axis Low Reach --> 높다\ny-axis 작다 -->\nquadrant-1 "(하나)"',
  );
  expect(textsIn(svg)).toEqual(['(하나)', 'Low Reach', '높다', '작다 ⟶']);
});

it('paints a point as it says itself, then as its class does', () => {
  const { svg } = draw(
    'quadrantChart\nclassDef hot color: #ff0000, radius: 8, stroke-color: #000\n' +
      'a:::hot: [0.2, 0.2] radius: 3\nb:::hot: [0.4, 0.2] stroke-width: 2px\nc: [0.6, 0.2]',
  );
  const points = pointsIn(svg);
  expect(points.get('a')).toMatchObject({ radius: 3, rest: ' style="fill:#ff0000;"' });
  expect(points.get('b')?.rest).toContain('style="fill:#ff0000;stroke:#000;stroke-width:2px;"');
  expect(points.get('c')).toMatchObject({ radius: 5, rest: '' });
});

it('finds labels a free place: below their point, above it or beside it', () => {
  const { svg } = draw('quadrantChart\na: [0.3, 0.7]\nb: [0.3, 0.01]\nc: [0.3, 0.66]');
  const points = pointsIn(svg);
  const offset = (id: string) => {
    const point = points.get(id) ?? { x: 0, y: 0 };
    const { x, y } = labelPlace(svg, id);
    return [Math.sign(Math.round(x - point.x)), Math.sign(Math.round(y - point.y))];
  };
  expect([offset('a'), offset('b'), offset('c')]).toEqual([
    [0, -1],
    [0, -1],
    [0, 1],
  ]);
});

it('lets no name stand nearer to another point than to its own, and parts those of one place', () => {
  const risks = '장애: [0.7, 0.25]\n예산 초과: [0.55, 0.3]\n유출: [0.3, 0.7]\n사고: [0.3, 0.7]';
  const { svg } = draw(`quadrantChart\n${risks}`, { maxWidth: 294 });
  const points = pointsIn(svg);
  const [budget, failure] = [points.get('예산 초과'), points.get('장애')];
  const { x, y } = labelPlace(svg, '예산 초과');
  const far = (point = { x: 0, y: 0 }) => Math.hypot(point.x - x, point.y - y);
  expect(far(budget)).toBeLessThan(far(failure));
  const [leak, breach] = [labelPlace(svg, '유출'), labelPlace(svg, '사고')];
  expect(Math.abs(leak.y - breach.y)).toBeGreaterThan(12);
});

it('numbers the points whose names find no place, and explains the numbers', () => {
  const names = Array.from(
    { length: 12 },
    (_, index) => `위험 요소 ${'가나다라마바사아자차카타'[index]}`,
  );
  const points = names.map((name, index) => {
    const [column, row] = [index % 4, Math.floor(index / 4)];
    return `${name}: [${0.6 + column / 10}, ${0.7 + row / 10}]`;
  });
  const texts = textsIn(draw(`quadrantChart\n${points.join('\n')}`, { maxWidth: 294 }).svg);
  const numbers = texts.filter((text) => /^\d+$/.test(text ?? '')).map(Number);
  const count = Math.max(...numbers);
  for (const name of names) expect(texts.filter((text) => text === name)).toHaveLength(1);
  expect(count).toBeGreaterThan(0);
  // Each stands beside its point and in the legend.
  expect(numbers).toHaveLength(2 * count);
});

it('is made lower with its width, unless its labels need the room', () => {
  const wide = '---\nconfig: {quadrantChart: {chartWidth: 1000}}\n---\nquadrantChart\n';
  expect(draw(wide, { maxWidth: 500 })).toMatchObject({ width: 500, height: 250 });
  const points = Array.from(
    { length: 12 },
    (_, index) => `"점 ${index}": [0.3, 0.${10 + 5 * index}]\n`,
  );
  expect(draw(wide + points.join(''), { maxWidth: 300 }).height).toBeGreaterThan(250);
});

it.each([' ', '-', ':', '\u3000', ' :'])('reads a long run of %j in time', (sign) => {
  const lex = (size: number) => lexQuadrantChart(`quadrantChart\na${sign.repeat(size)}b`);
  expect(timeGrowth(5_000, lex)).toBeLessThan(10);
});

const text = "'STR', 'MD_STR', 'ALPHA', 'NUM', 'UNICODE_TEXT', 'PUNCTUATION'";

it.each([
  ['quadrantChart\n:', "Expecting 'NEWLINE', 'SEMI', 'EOF', got 'COLON'"],
  ['quadrantChart\nx-axis', `Expecting ${text}, got 'NEWLINE'`],
  ['quadrantChart\na', "Expecting 'point_start', got 'NEWLINE'"],
  [
    'quadrantChart\na: [1.0, 0.5]',
    'Lexical error on line 2. Unrecognized text.\na: [1.0, 0.5]\n-----^',
  ],
  ['quadrantChart\na: [0,5, 0.5]', 'Lexical error on line 2.'],
  ['quadrantChart\nclassDef  a radius: 3', "Expecting 'ALPHA', 'NUM', 'UNICODE_TEXT', got 'SPACE'"],
  [
    'quadrantChart\na: [1, 0] radius: 12px',
    'value for radius 12px is invalid, please use a valid number',
  ],
  [
    'quadrantChart\na: [1, 0] stroke-width: 2',
    'value for stroke-width 2 is invalid, please use a valid number of pixels (eg. 10px)',
  ],
  ['quadrantChart\na: [1, 0] color', 'value for color  is invalid, please use a valid hex code'],
  ['quadrantChart\na: [1, 0] size: 3', 'style named size is not supported.'],
])('%j fails', (source, message) => {
  expect(() => draw(source)).toThrow(message);
});
