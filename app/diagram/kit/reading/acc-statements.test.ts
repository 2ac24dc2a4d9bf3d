import { expect, it } from 'vitest';

import {
  accRules,
  lastAccTokens,
  lexAccStatement,
  openAccStatement,
  type AccMode,
} from './acc-statements';
import { HandLexer } from './hand-lexer';
import { lexByModes, takeMatch } from './lexer-modes';
import { newTokenArrays } from './token-arrays';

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
