import { expect, it } from 'vitest';

import { matchesWordAt, skipBlanksAndComments } from './lexer-routines';

it.each([
  ['ACCTITLE: x', 'acctitle', true],
  ['acc', 'acctitle', false],
  ['X-Axis', 'x-axis', true],
  ['x\raxis', 'x-axis', false],
])('finds in %j the word %j: %s', (text, word, found) => {
  expect(matchesWordAt(text, 0, word)).toBe(found);
});

it.each([
  ['  %% note\nA', 9],
  ['%{x', 0],
  ['# note', 6],
  [' \n\n A', 4],
  ['\n A', 0],
])('skips the blanks and comments of %j up to %i', (text, end) => {
  expect(skipBlanksAndComments(text, 0)).toBe(end);
});
