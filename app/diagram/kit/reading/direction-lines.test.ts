import { expect, it } from 'vitest';

import { DirectionLines } from './direction-lines';

it('takes the rest of a line for a direction statement', () => {
  const text = 'a redirection LR, direction TB\nb\ndirection\n RL x\ndirection NO';
  const lines = new DirectionLines(text, ['TB', 'BT', 'RL', 'LR']);
  expect(lines.from(0)).toEqual({ direction: 0, end: 30 });
  expect(lines.from(15)).toEqual({ direction: 0, end: 30 });
  expect(lines.from(30)).toBeUndefined();
  expect(lines.from(33)).toEqual({ direction: 2, end: 48 });
  expect(lines.from(49)).toBeUndefined();
  expect(new DirectionLines('Direction lr', ['TB', 'LR'], true).from(0)?.direction).toBe(1);
});
