import { expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { fallbackMeasurer } from '../../engine/measuring';
import type { RenderOptions } from '../../engine/type-module';
import { typeModule } from '.';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

const draw = (source: string, options?: RenderOptions) =>
  engine.render(source, { measurer: fallbackMeasurer, ...options });

/** The mood and place of each face. */
const facesIn = (svg: string) =>
  Array.from(
    svg.matchAll(/dravik-face-(\w+)" transform="translate\(([^,]*),([^)]*)/g),
    ([, mood, x, y]) => [mood, Number(x), Number(y)],
  );
const texts = (svg: string) =>
  Array.from(svg.matchAll(/<t(?:ext|span|itle)[^>]*>([^<]+)/g), ([, text]) => text);

it('sets a face on the line of each score', () => {
  const { svg, width } = draw('journey\n가: 7: 나, 고양이\n나: 3\n다: -2: 나\n라: 몰라\n마: 3.5');
  expect(facesIn(svg)).toEqual([
    ['happy', 96, 80],
    ['neutral', 252, 132],
    ['sad', 408, 184],
    ['neutral', 564, 132],
    ['happy', 720, 119],
  ]);
  expect(width).toBe(24 + 5 * 156 - 12 + 16);
  expect(texts(svg).slice(0, 5)).toEqual(['1', '2', '3', '4', '5']);
  expect(svg.match(/class="dravik-actor"/g)).toHaveLength(3);
  expect(texts(svg).slice(-2)).toEqual(['고양이', '나']);
});

it('draws a band over neighbours of one section', () => {
  const { svg } = draw('journey\nsection 가\na: 1\nb: 1\nsection 나\nc: 1\nsection 가\nd: 1');
  const bands = svg.matchAll(
    /dravik-section" data-id="([^"]*)"><rect x="([^"]*)" y="0" width="([^"]*)"/g,
  );
  expect(Array.from(bands, ([, ...band]) => band)).toEqual([
    ['가', '24', '300'],
    ['나', '336', '144'],
    ['가', '492', '144'],
  ]);
});

it('narrows its columns, then lists cards', () => {
  const source = 'journey\nsection 집\n공연 고르기: 4: 손님\n자리 고르기: 모름: 손님\n본인 확인: 2';
  expect(draw(source, { maxWidth: 360 }).width).toBeLessThanOrEqual(360);
  expect(draw(source, { maxWidth: 360 }).svg).toContain('dravik-scale');
  const cards = draw(source, { maxWidth: 300 });
  expect(cards.width).toBe(300);
  expect(cards.svg.match(/dravik-journey-step/g)).toHaveLength(3);
  expect(cards.svg.match(/dravik-journey-score/g)).toHaveLength(2);
  const long = source.replace('공연 고르기', '공연고르기전에');
  expect(draw(long, { maxWidth: 360 }).svg).toContain('dravik-journey-step');
});

it('draws a title alone', () => {
  const { svg, height } = draw('journey\ntitle 빈 여정');
  expect(texts(svg)).toEqual(['빈 여정']);
  expect(height).toBe(24 + 16);
});

const statements =
  "'EOF', 'SPACE', 'NEWLINE', 'title', 'acc_title', 'acc_descr', 'acc_descr_multiline_value', 'section', 'taskName'";

it.each([
  ['journeys', "Expecting 'journey', got 'taskName'"],
  ['journey\n가', "Parse error on line 2:\n가\n-^\nExpecting 'taskData', got 'NEWLINE'"],
  ['journey\n가:', "Expecting 'taskData', got ':'"],
  [
    'journey\n가: 5;',
    `Parse error on line 2:\n가: 5;\n----^\nExpecting ${statements}, got 'INVALID'`,
  ],
])('%j fails', (source, message) => {
  expect(() => draw(source)).toThrow(message);
});
