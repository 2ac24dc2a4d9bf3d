import { expect, it } from 'vitest';

import { fallbackMeasurer } from './measuring';
import { StyleBits } from './text-style';

it.each([
  ['Hi', 16, 0, 15.104],
  ['Hi', 16, StyleBits.bold, 16],
  ['가나다', 10, 0, 30],
  ['가나다', 10, StyleBits.monospace, 36],
  ['e\u0301', 1000, 0, 556],
  ['😀', 10, 0, 10],
  ['1', 12, StyleBits.subscript, 5.56],
  ['é\n', 1000, 0, 580],
])('%j at %d with style %d is %d wide', (text, size, style, width) => {
  expect(fallbackMeasurer.width(text, size, style)).toBeCloseTo(width, 6);
});
