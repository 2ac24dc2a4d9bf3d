import { expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { fallbackMeasurer } from '../../engine/measuring';
import type { RenderOptions } from '../../engine/type-module';
import { typeModule } from '.';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

const draw = (source: string, options?: RenderOptions) =>
  engine.render(source, { measurer: fallbackMeasurer, ...options });

/** The corners of the curves with straight sides, by their names. */
const cornersIn = (svg: string) =>
  Object.fromEntries(
    Array.from(
      svg.matchAll(/points="([^"]*)" class="dravik-curve" data-id="([^"]*)"/g),
      ([, points, name]) => [name, points],
    ),
  );

it('draws values as distances from the middle, clockwise from above', () => {
  const { svg } = draw(
    'radar-beta\naxis a, b, c, d\ncurve x{1, 2, 3, 4}, 하나{\n 2,\n 9, 0, 4 }\ngraticule polygon, max 4, min 1',
  );
  expect(cornersIn(svg)).toEqual({
    x: '0,0 53.33,0 0,106.67 -160,0',
    하나: '0,-53.33 160,0 0,0 -160,0',
  });
});

it('takes values by the names of their axes', () => {
  const source =
    'radar-beta\ncurve x{ c: 3, b 2, b: 9, a: 4, e: 7 }\naxis a, b\ngraticule polygon\naxis c["씨"]';
  const [, first] = cornersIn(draw(source).svg).x?.split(' ') ?? [];
  expect(first).toBe('69.28,40');
  expect(() => draw(source.replace('c: 3', 'd: 3'))).toThrow('Missing entry for axis 씨');
  expect(() => draw('radar-beta\ncurve x{ a: 3 }')).toThrow('Axes must be populated before curves');
});

it('names curves that it cannot draw', () => {
  const { svg } = draw('radar-beta\naxis a, b, c\ncurve x{1, 2}, y{0, 0, 0}');
  expect(svg.match(/dravik-curve"/g)).toHaveLength(1);
  expect(svg).toContain('d="M0,0C0,0 0,0 0,0');
  expect(svg.match(/dravik-legend-item/g)).toHaveLength(2);
  expect(draw('radar-beta\naxis a\ncurve x{1}\nshowLegend false').svg).not.toContain('legend');
});

it('draws up to 32 rings', () => {
  const rings = (ticks: number) => draw(`radar-beta\naxis a\nticks ${ticks}`).svg.match(/<circle/g);
  expect(rings(40)).toHaveLength(32);
  expect(rings(0)).toBeNull();
});

it('moves the legend below a narrow chart before it shrinks it', () => {
  const source = 'radar-beta\naxis a, b, c\ncurve x["이름"]{1, 2, 3}';
  const natural = draw(source);
  const below = draw(source, { maxWidth: natural.width - 1 });
  expect([below.width, below.height]).toEqual([368, natural.height + 12 + 26]);
  expect(draw(source, { maxWidth: 250 }).width).toBe(250);
});

const statement = 'an axis, a curve, an option, a title, or a line break';

it.each([
  ['radar-betas', "Expecting token of type 'radar-beta' but found `radar-betas`."],
  ['radar-beta\naxis max', "Expecting token of type 'ID' but found `max`."],
  ['radar-beta\naxis a b', `Expecting ${statement} but found \`b\`.`],
  ['radar-beta\ncurve a{}', 'Expecting a number or an axis name but found `}`.'],
  ['radar-beta\ncurve a{1, b: 2}', "Expecting token of type 'NUMBER' but found `b`."],
  ['radar-beta\nticks 3, axis a', 'Expecting an option but found `axis`.'],
  ['radar-beta\naccTitle: a\naxis a["b]', 'Lexical error on line 3.'],
  ['radar-beta\nmin -1', 'Lexical error on line 2.'],
])('%j fails', (source, message) => {
  expect(() => draw(source)).toThrow(message);
});
