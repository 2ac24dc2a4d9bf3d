import { expect, it } from 'vitest';

import { timeGrowth } from '../../engine/test-time-growth';
import type { DocumentTexts } from './document-texts';
import {
  endStatement,
  hiddenTokens,
  kindsOf,
  readDocumentText,
  skipLineBreaks,
} from './table-grammar';
import { tokenizeByTable, type TokenDef } from './table-tokenizer';
import {
  accDescrToken,
  accTitleToken,
  keywordToken,
  newlineToken,
  numberToken,
  stringToken,
  titleTokenExcept,
} from './table-tokens';
import { TokenCursor } from './token-cursor';
import { unquoteString } from './token-texts';

const name: TokenDef<'NAME'> = { name: 'NAME', pattern: /\w+/ };
const table = [
  { ...keywordToken('max'), longer: [name] },
  accDescrToken,
  accTitleToken,
  titleTokenExcept(/\w/),
  stringToken,
  newlineToken,
  ...hiddenTokens,
  name,
];

const cursorOf = (text: string, tokens: readonly TokenDef[] = table) =>
  new TokenCursor(tokenizeByTable(text, tokens, 'pie'), tokens, 'pie');

function tokensOf(text: string, table?: readonly TokenDef[]): string[] {
  const cursor = cursorOf(text, table);
  const tokens: string[] = [];
  while (cursor.kind >= 0) tokens.push(`${cursor.name} ${cursor.take()}`);
  return tokens;
}

it.each([
  ['', []],
  ['max 3 maxValue', ['max max', 'NAME 3', 'NAME maxValue']],
  ['a %% b\n  %%{init: {\n}}%%\nb', ['NAME a', 'NEWLINE \n', 'NAME b']],
  ['---\ntitle: x\n---\na', ['NAME a']],
  ['titleColor title', ['NAME titleColor', 'TITLE  title']],
  ['"a\\"b"\'c"\'', ['STRING "a\\"b"', "STRING 'c\"'"]],
  ['accDescr: b {%% c', ['ACC_DESCR accDescr: b {']],
])('cuts %j', (text, tokens) => {
  expect(tokensOf(text)).toEqual(tokens);
});

it.each([
  ['0 12 007.5 12.25', 'N 0|N 12|N 007.5|N 12.25'],
  ['007', 'N 0|N 0|N 7'],
  ['1.23.4', 'N 1.2|N 3.4'],
  ['-1-2.5', 'N -1|N -2.5'],
])('reads the numbers of %j', (text, tokens) => {
  const numbers = [numberToken('N', { signed: true }), ...hiddenTokens];
  expect(tokensOf(text, numbers).join('|')).toBe(tokens);
});

it('finds decimals among whole numbers, and long runs of digits quickly', () => {
  const numbers = [numberToken('DECIMAL', { whole: false }), name, ...hiddenTokens];
  expect(tokensOf('1.5 15 1.23', numbers)).toEqual(['DECIMAL 1.5', 'NAME 15', 'DECIMAL 1.23']);
  const growth = timeGrowth(10_000, (length) =>
    tokenizeByTable('0'.repeat(length), [numberToken('N')], 'pie'),
  );
  expect(growth).toBeLessThan(9);
});

it('gives up blocks that are never closed', () => {
  expect(() => tokensOf('a\n---\nb')).toThrow(
    'Lexical error on line 2. Unrecognized text.\n---\n^',
  );
  expect(tokensOf('a %%{ b\naccDescr: c')).toEqual([
    'NAME a',
    'NEWLINE \n',
    'ACC_DESCR accDescr: c',
  ]);
  expect(() => tokensOf('accDescr {\naccDescr {')).toThrow('Lexical error on line 1');
});

it('reads what a diagram says of itself', () => {
  const cursor = cursorOf(
    'title   My    Chart  %% no\naccTitle : a  b\naccDescr {\n\n   one  line \n\n\t two\n}\n\n',
  );
  const texts: DocumentTexts = {};
  while (readDocumentText(cursor, texts)) endStatement(cursor);
  expect(texts).toEqual({ title: 'My Chart', accTitle: 'a b', accDescr: 'one line\ntwo' });
  expect(cursor.kind).toBe(-1);
});

it.each([
  ['"a\\"b"', 'a"b'],
  ["'\\q\\n\\\\'", 'q\n\\'],
  ['""', ''],
])('unquotes %j', (token, text) => {
  expect(unquoteString(token)).toBe(text);
});

it('says what was expected and what was found', () => {
  const kindOf = kindsOf(table);
  expect(() => cursorOf('foo').expect(kindOf('NEWLINE'))).toThrow(
    "Parse error on line 1:\nfoo\n^\nExpecting token of type 'NEWLINE' but found `foo`.",
  );
  const cursor = cursorOf('a b\n\n');
  expect(cursor.accept(kindOf('max'))).toBe(false);
  expect(() => endStatement((cursor.take(), cursor))).toThrow(
    'Expecting a line break or the end of input but found `b`.',
  );
  cursor.take();
  skipLineBreaks(cursor);
  expect(() => cursor.fail('more')).toThrow('a b\n---^\nExpecting more but found end of input.');
});
