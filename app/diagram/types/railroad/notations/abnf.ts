import type { TokenDef } from '../../../kit/reading/table-tokenizer';
import { literalToken } from '../../../kit/reading/table-tokens';
import { readChoice, type ChoiceSyntax } from './choices';
import { nonterminal, optional, repetition, terminal, type Expression } from './expression';
import {
  documentTokens,
  headerToken,
  hiddenTokens,
  withoutQuotes,
  type Notation,
} from './notation';

const ruleName: TokenDef = { name: 'ABNF_RULENAME', pattern: /\p{L}[\p{L}\d-]*/u };

/** A semicolon ends a rule only when nothing follows it on its line. */
const comment: TokenDef = { name: 'ABNF_COMMENT', pattern: /;[^\n\r]*/, first: ';', hidden: true };

const syntax: ChoiceSyntax = {
  bar: '/',
  groups: new Map([
    ['(', { closing: ')', wrap: (content: Expression) => content }],
    ['[', { closing: ']', wrap: optional }],
  ]),
  starts: new Set([
    'ABNF_REPEAT',
    'ABNF_EXACT_REPEAT',
    'ABNF_STRING',
    'ABNF_NUMVAL',
    'ABNF_RULENAME',
  ]),
  readPrefix(cursor) {
    const isRepeat = cursor.name === 'ABNF_REPEAT' || cursor.name === 'ABNF_EXACT_REPEAT';
    return isRepeat ? repeat(cursor.take()) : undefined;
  },
  readLeaf(cursor) {
    switch (cursor.name ?? '') {
      case 'ABNF_STRING':
        return terminal(withoutQuotes(cursor.take()));
      case 'ABNF_NUMVAL':
        return terminal(cursor.take());
      case 'ABNF_RULENAME':
        return nonterminal(cursor.take());
      default:
        return cursor.fail('a string, a number, a name, or an opening bracket');
    }
  },
};

/** "3" is exactly three times, "*3" at most, "3*" at least. */
function repeat(text: string): (element: Expression) => Expression {
  const [least = '', most = least] = text.split('*');
  const min = Number(least);
  const max = most === '' ? Infinity : Number(most);
  return (element) => (min === 0 && max === 1 ? optional(element) : repetition(element, min, max));
}

export const abnf: Notation = {
  table: [
    headerToken('railroad-abnf-beta', ruleName),
    literalToken('='),
    literalToken(';', comment),
    literalToken('/'),
    literalToken('('),
    literalToken(')'),
    literalToken('['),
    literalToken(']'),
    ...documentTokens,
    ruleName,
    { name: 'ABNF_STRING', pattern: /"[^"]*"/, first: '"' },
    {
      name: 'ABNF_NUMVAL',
      pattern: /%[xdb][\da-f]+(?:[-.][\da-f]+)*/i,
      first: '%',
    },
    { name: 'ABNF_REPEAT', pattern: /\d*\*\d*/, first: '*0123456789' },
    { name: 'ABNF_EXACT_REPEAT', pattern: /\d+/, first: '0123456789' },
    ...hiddenTokens,
    comment,
  ],
  name: 'ABNF_RULENAME',
  equals: ['='],
  readExpression: (cursor) => readChoice(cursor, syntax),
  unquote: withoutQuotes,
};
