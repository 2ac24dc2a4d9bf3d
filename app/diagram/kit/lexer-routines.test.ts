import { expect, it } from 'vitest';

import { DirectionLines } from './direction-lines';
import {
  accRules,
  lastAccTokens,
  lexAccStatement,
  openAccStatement,
  type AccMode,
} from './acc-statements';
import { HandLexer } from './hand-lexer';
import { lexByModes, takeMatch } from './lexer-modes';
import { matchesWordAt, skipBlanksAndComments } from './lexer-routines';
import { newTokenArrays } from './token-arrays';
import { isUnicodeLetter } from './unicode-letters';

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

it.each([
  ['accTitle: My title\nx', 18, [5, 'accTitle: ', 6, 'My title']],
  ['ACCDESCR :\n  below\nx', 18, [7, 'ACCDESCR :\n  ', 8, 'below']],
  ['accDescr {\n line one\n}x', 22, [9, 'line one\n']],
  ['accDescr { }x', 12, []],
  ['accDescr { open', 15, [9, 'open']],
  ['accDescription', 0, []],
  ['accTitle {x}', 0, []],
])('reads the accessibility statement %j', (text, end, tokens) => {
  const arrays = newTokenArrays();
  expect(lexAccStatement(text, 0, arrays, 5)).toBe(end);
  expect(arrays.types.flatMap((type, index) => [type, arrays.texts[index]])).toEqual(tokens);
});

it.each([
  ['accTitle : a b\nx', ['3 accTitle : ', '4 a b', '2 \nx', '2 ', '0 ']],
  ['accDescr{ a\nb }x', ['7 a\nb ', '2 x', '2 ', '0 ']],
  ['accDescr: ', ['5 accDescr: ', '6 ', '0 ']],
  ['accDescr { a', ['7 a', '7 ', '0 ']],
  ['AccTitle: a', ['2 AccTitle: a', '2 ', '0 ']],
  ['accTitle {', ['2 accTitle {', '2 ', '0 ']],
])('reads the accessibility statement of %j in modes', (text, expected) => {
  const lexer = new HandLexer<'main' | AccMode>(text, 'main');
  const tokens = lexByModes(
    lexer,
    { main: (at) => openAccStatement(at, 3) || takeMatch(at, 2, /[^]+/y), ...accRules(3) },
    new Map([['main', 2], ...lastAccTokens(3)]),
    { end: 0, invalid: 1 },
  );
  expect(tokens.types.map((kind, index) => `${kind} ${tokens.texts[index]}`)).toEqual(expected);
});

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

it('knows letters outside ASCII', () => {
  const letters = Array.from('éªŸ가中ﾡￜ', (char) => char.charCodeAt(0));
  const others = [...Array.from('×a٠', (char) => char.charCodeAt(0)), 0x300, 0x37f, 0xffdd, NaN];
  expect(letters.every(isUnicodeLetter)).toBe(true);
  expect(others.some(isUnicodeLetter)).toBe(false);
});
