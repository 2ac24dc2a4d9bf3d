import { expect, it } from 'vitest';

import { toData } from './config';
import { paletteFor, paletteStyle, seriesInkAttr, withPalette } from './palette';

const paletteOf = (type: string, themeVariables: object) =>
  paletteFor(type, new Map([['themeVariables', toData(themeVariables)]]));

it.each([
  ['pie', { pie1: 'red', pie2: 'var(--other)', pie8: ' #fff ' }, '1:red 8:#fff'],
  ['mindmap', { cScale0: 'red', cScale1: 'blue' }, '1:blue'],
  ['venn', { venn2: 'red', venn3: 'blue' }, '1:red 2:blue 3:red 4:blue 5:red 6:blue 7:red 8:blue'],
  [
    'xychart',
    { xyChart: { plotColorPalette: 'rgb(1, 2, 3), x;y' } },
    '1:rgb(1, 2, 3) 3:rgb(1, 2, 3) 5:rgb(1, 2, 3) 7:rgb(1, 2, 3)',
  ],
  ['flowchart', { pie1: 'red' }, ''],
])('takes the series colours of %s from %j', (type, theme, colours) => {
  const declarations = paletteOf(type, theme).style.split(';--dravik-series-').slice(1);
  expect(declarations.join(' ')).toBe(colours);
});

it('lends its inks to texts on series colours, for one step', () => {
  const inks = withPalette(paletteOf('pie', { pie1: '#000', pie8: '#fff' }), () =>
    [0, 8, 1, -1].map(seriesInkAttr),
  );
  const [onDark, onLight] = ['fg-on-dark,#fff', 'fg-on-light,#1f1f1f'].map(
    (name) => ` fill="var(--dravik-${name})"`,
  );
  expect(inks).toEqual([onDark, onDark, '', onLight]);
  expect([paletteStyle(), seriesInkAttr(0)]).toEqual(['', '']);
});
