import { expect, it } from 'vitest';

import { toData } from './config';
import {
  listedColours,
  numberedColours,
  paletteFor,
  paletteStyle,
  repeatedColours,
  seriesInkAttr,
  withPalette,
} from './palette';

const pieColours = numberedColours('pie', 1);

const paletteOf = (themeColours: typeof pieColours | undefined, themeVariables: object) =>
  paletteFor({ themeColours }, new Map([['themeVariables', toData(themeVariables)]]));

it.each([
  [pieColours, '1:red 8:#fff'],
  [numberedColours('pie', 0), '2:red'],
  [() => repeatedColours(['red', 'x;y', 'blue']), '1:red 3:blue 4:red 6:blue 7:red'],
  [() => repeatedColours([]), ''],
  [() => listedColours('rgb(1, 2, 3), url(x), red'), '1:rgb(1, 2, 3) 3:red'],
  [undefined, ''],
])('takes the series colours of a theme (%#)', (themeColours, colours) => {
  const { style } = paletteOf(themeColours, { pie1: 'red', pie2: 'var(--other)', pie8: ' #fff ' });
  expect(style.split(';--dravik-series-').slice(1).join(' ')).toBe(colours);
});

it('lends its inks to texts on series colours, for one step', () => {
  const inks = withPalette(paletteOf(pieColours, { pie1: '#000', pie8: '#fff' }), () =>
    [0, 8, 1, -1].map(seriesInkAttr),
  );
  const [onDark, onLight] = ['fg-on-dark,#fff', 'fg-on-light,#1f1f1f'].map(
    (name) => ` fill="var(--dravik-${name})"`,
  );
  expect(inks).toEqual([onDark, onDark, '', onLight]);
  expect([paletteStyle(), seriesInkAttr(0)]).toEqual(['', '']);
});
