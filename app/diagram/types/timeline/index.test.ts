import { expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { fallbackMeasurer } from '../../engine/measuring';
import type { RenderOptions } from '../../engine/type-module';
import { typeModule } from '.';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

const draw = (source: string, options?: RenderOptions) =>
  engine.render(source, { measurer: fallbackMeasurer, ...options });

/** Each box with its text: left, top, width, height and colour. */
const boxesIn = (svg: string) =>
  Array.from(
    svg.matchAll(
      /<rect x="([^"]*)" y="([^"]*)" width="([^"]*)" height="([^"]*)" fill="var\(--(?:dravik-series-)?(\w+)[^>]*><text[^>]*>(?:<tspan[^>]*>)?([^<]*)/g,
    ),
    ([, x, y, width, height, colour, text]) =>
      [text, ...[x, y, width, height].map(Number), colour] as const,
  );

it('stands periods side by side above their events', () => {
  const { svg, width, height } = draw('timeline\n2024 : 하나 : 둘\n2025\n : 10:30');
  expect(boxesIn(svg)).toEqual([
    ['2024', 0, 0, 176, 40, '1'],
    ['하나', 0, 80, 176, 37, '1'],
    ['둘', 0, 125, 176, 37, '1'],
    ['2025', 196, 0, 176, 40, '2'],
    ['10:30', 196, 80, 176, 37, '2'],
  ]);
  expect([width, height]).toEqual([372 + 20 + 16, 162 + 16]);
});

it('stands them below each other in a narrow place, or when asked to', () => {
  const source = 'timeline\n하나 : 둘 : 셋\n넷';
  const narrow = draw(source, { maxWidth: 320 });
  expect(boxesIn(narrow.svg).map(([text, x, y]) => [text, x, y])).toEqual([
    ['하나', 0, 0],
    ['둘', 152, 1.5],
    ['셋', 152, 46.5],
    ['넷', 0, 103.5],
  ]);
  expect(narrow.width).toBe(320);
  expect(draw(source.replace('timeline', 'timeline LR')).width).toBeGreaterThan(400);
  expect(draw(source.replace('timeline', 'timeline TD')).height).toBeGreaterThan(160);
});

it('colours sections, and leaves out those before them', () => {
  const source = 'timeline\n앞\nsection 가\n하나\n둘\nsection 나\nsection 다\n셋';
  const colours = boxesIn(draw(source).svg).map(([text, , , , , colour]) => `${text} ${colour}`);
  expect(colours).toEqual(['앞 _m', '가 1', '하나 1', '둘 1', '나 2', '다 3', '셋 3']);
  const plain = '%%{init: {"timeline": {"disableMulticolor": true}}}%%\ntimeline\n하나\n둘';
  expect(boxesIn(draw(plain).svg).map((box) => box.at(-1))).toEqual(['1', '1']);
});

it('breaks long words only where nothing else helps', () => {
  const wide = boxesIn(draw(`timeline\n${'가'.repeat(13)}`).svg);
  expect(wide).toEqual([['가'.repeat(13), 0, 0, 232, 40, '1']]);
  const texts = (maxWidth: number, period: string, event: string) =>
    boxesIn(draw(`timeline TD\n${period} : ${event}`, { maxWidth }).svg).map(([text]) => text);
  expect(texts(200, 'Wednesday', 'Internationalize')).toEqual(['Wednesday', 'Internationalize']);
  expect(texts(200, '가'.repeat(13), '나'.repeat(13))).toEqual(['가'.repeat(9), '나'.repeat(10)]);
});

it('keeps the title of the front matter when none is written', () => {
  const titled = (title: string) => draw(`---\ntitle: 위\n---\ntimeline\n${title}\n하나`).svg;
  expect(titled('title')).toContain('위');
  expect(titled('title 아래 # 뒤')).toContain('아래 # 뒤');
});

const statements =
  "'EOF', 'SPACE', 'NEWLINE', 'title', 'acc_title', 'acc_descr', 'acc_descr_multiline_value', 'section', 'period', 'event'";

it.each([
  ['timelines', "Expecting 'timeline', 'timeline_lr', 'timeline_td', got 'period'"],
  ['timeline\n가:나', `Parse error on line 2:\n가:나\n-^\nExpecting ${statements}, got 'INVALID'`],
  ['timeline\n가\ntimeline', `Expecting ${statements}, got 'timeline'`],
  ['timeline\n: 하나', 'An event needs a time period before it.'],
])('%j fails', (source, message) => {
  expect(() => draw(source)).toThrow(message);
});
