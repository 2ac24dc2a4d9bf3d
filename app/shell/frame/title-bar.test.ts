import { expect, test } from 'vitest';

import { cssColorToHex } from './title-bar';

test.each([
  ['rgb(20, 20, 20)', '#141414'],
  ['rgba(245,244,239,1)', '#f5f4ef'],
  ['rgba(0, 0, 0, 0)', ''],
  ['rgba(20, 20, 20, 0.5)', ''],
  ['oklch(0.5 0.1 20)', ''],
  ['transparent', ''],
])('%s is "%s"', (colour, hex) => {
  expect(cssColorToHex(colour)).toBe(hex);
});
