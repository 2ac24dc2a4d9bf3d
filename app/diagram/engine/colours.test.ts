import { expect, it } from 'vitest';

import {
  contrastInk,
  hasVisibleFill,
  inkOnDark,
  inkOnLight,
  parseColour,
  sanitizeColour,
} from './colours';

const style = (declarations: string) => ` style="${declarations}"`;

it.each([
  ['fill:#fff', inkOnLight],
  ['fill:#000', inkOnDark],
  ['fill:navy', inkOnDark],
  ['fill:LightGrey', inkOnLight],
  ['fill:#777', inkOnDark],
  ['fill:#888', inkOnLight],
  ['fill:#ffffff80', inkOnLight],
  ['fill:#ffffff7f', undefined],
  ['fill:#fff;opacity:0.4', undefined],
  ['fill:#fff;opacity:80%;fill-opacity:0.7', inkOnLight],
  ['fill:rgb(255 255 255 / 50%)', inkOnLight],
  ['fill:rgb(255, 50%, 0)', undefined],
  ['fill:hsl(120, 50, 50)', undefined],
  ['fill:hsl(120deg 50 50)', inkOnLight],
  ['fill:hsl(240deg 100% 30%)', inkOnDark],
  ['fill:rgb(0 0 0 / 1 / 1)', undefined],
  ['fill:var(--x)', undefined],
  ['stroke:#fff', undefined],
])('%s asks for %s', (declarations, ink) => {
  expect(contrastInk(style(declarations))).toBe(ink);
  expect(contrastInk(style(declarations), style('fill:red'))).toBeUndefined();
});

it('reads a hue in any unit', () => {
  const cyan = parseColour('#0ff');
  for (const text of ['hsl(180, 100%, 50%)', 'hsl(0.5turn, 100%, 50%)', 'hsl(-200grad 100 50)']) {
    expect(parseColour(text)?.luminance).toBeCloseTo(cyan?.luminance ?? NaN);
  }
});

it.each([
  ['fill:none', false],
  ['fill:transparent', false],
  ['fill:red;fill-opacity:0', false],
  ['stroke:red', false],
  ['fill:var(--x)', true],
  ['fill:#123;opacity:1%', true],
])('%s is visible: %s', (declarations, isVisible) => {
  expect(hasVisibleFill(style(declarations))).toBe(isVisible);
});

it.each([
  [' #abc ', '#abc'],
  ['currentColor', 'currentColor'],
  ['var(--dravik-accent)', 'var(--dravik-accent)'],
  ['color-mix(in srgb, red 40%, blue)', 'color-mix(in srgb, red 40%, blue)'],
  ['var(--other)', undefined],
  ['url(x)', undefined],
  ['rgb(1,2,3', undefined],
  ['(red)', undefined],
  ['red;fill:blue', undefined],
  [5, undefined],
])('the colour %j of a theme becomes %j', (value, colour) => {
  expect(sanitizeColour(value)).toBe(colour);
});
