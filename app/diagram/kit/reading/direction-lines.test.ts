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

it.each([
  ['a --> b : turn in direction LR', false],
  ['a --> b : turn; direction LR', true],
  ['a "in; direction LR" b', false],
  ['a "b" direction LR', true],
  ['a:::b direction LR', true],
  ['a : "b\ndirection LR', true],
])('finds a statement in %j: %s', (text, isThere) => {
  const found = text.split('\n').some((_, line) => {
    const at = line === 0 ? 0 : text.indexOf('\n') + 1;
    return new DirectionLines(text, ['LR']).from(at) !== undefined;
  });
  expect(found).toBe(isThere);
});
