import type { TokenDef } from '../../../kit/reading/table-tokenizer';
import { literalToken, yamlToken } from '../../../kit/reading/table-tokens';
import type { TokenCursor } from '../../../kit/reading/token-cursor';
import { readChoice, type ChoiceSyntax } from './choices';
import {
  nonterminal,
  optional,
  repetition,
  special,
  terminal,
  type Expression,
} from './expression';
import {
  blockCommentToken,
  documentTokens,
  headerToken,
  hiddenTokens,
  nameToken,
  quotedToken,
  unquote,
  type Notation,
} from './notation';

const id = nameToken('EBNF_ID');

/** "? any character ?"; a question mark right behind an element makes that optional. */
const specialToken: TokenDef = {
  name: 'EBNF_SPECIAL_SEQUENCE',
  pattern: /(?<![\p{L}\d_"')\]}*+?])\?(?=\s*[^?;\s])[^?;]*\?/u,
  first: '?',
};

const isoCommentToken: TokenDef = {
  name: 'EBNF_ISO_COMMENT',
  pattern: /\(\*[^]*?\*\)/,
  first: '(',
  hidden: true,
  opener: /\(\*/,
};

const syntax: ChoiceSyntax = {
  bar: '|',
  comma: ',',
  groups: new Map([
    ['(', { closing: ')', wrap: (content: Expression) => content }],
    ['[', { closing: ']', wrap: optional }],
    ['{', { closing: '}', wrap: (content: Expression) => repetition(content, 0) }],
  ]),
  starts: new Set(['EBNF_STRING', 'EBNF_ID', 'EBNF_SPECIAL_SEQUENCE']),
  readLeaf(cursor) {
    switch (cursor.name ?? '') {
      case 'EBNF_STRING':
        return terminal(unquote(cursor.take()));
      case 'EBNF_ID':
        return nonterminal(cursor.take());
      case 'EBNF_SPECIAL_SEQUENCE':
        return special(cursor.take().slice(1, -1).trim());
      default:
        return cursor.fail('a terminal, a name, or an opening bracket');
    }
  },
  readSuffix: readPostfixes,
};

/** "a - b" stands for an a that is no b. */
function readPostfixes(cursor: TokenCursor, element: Expression) {
  for (let whole = element; ; cursor.i++) {
    const before = whole;
    if (cursor.name === '?') whole = optional(before);
    else if (cursor.name === '*') whole = repetition(before, 0);
    else if (cursor.name === '+') whole = repetition(before, 1);
    else if (cursor.name === '-') {
      cursor.i++;
      return {
        goesOn: (except: Expression): Expression => ({
          type: 'sequence',
          elements: [before, terminal('-'), except],
        }),
      };
    } else return { element: whole };
  }
}

export const ebnf: Notation = {
  table: [
    headerToken('railroad-ebnf-beta', id),
    literalToken('::='),
    literalToken('='),
    literalToken(';'),
    literalToken('|'),
    literalToken(','),
    literalToken('(', isoCommentToken),
    literalToken(')'),
    literalToken('['),
    literalToken(']'),
    literalToken('{'),
    literalToken('}'),
    literalToken('?', specialToken),
    literalToken('*'),
    literalToken('+'),
    literalToken('-', yamlToken),
    ...documentTokens,
    id,
    quotedToken('EBNF_STRING'),
    specialToken,
    ...hiddenTokens,
    blockCommentToken,
    isoCommentToken,
  ],
  name: 'EBNF_ID',
  equals: ['=', '::='],
  readExpression: (cursor) => readChoice(cursor, syntax),
  unquote,
};
