import { literalToken } from '../../../kit/reading/table-tokens';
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
  documentTokens,
  headerToken,
  hiddenTokens,
  nameToken,
  quotedToken,
  unquote,
  type Notation,
} from './notation';

const id = nameToken('PEG_ID');

const syntax: ChoiceSyntax = {
  bar: '/',
  groups: new Map([['(', { closing: ')', wrap: (content: Expression) => content }]]),
  starts: new Set(['&', '!', 'PEG_STRING', 'PEG_ID', '.']),
  readPrefix(cursor) {
    if (cursor.name !== '&' && cursor.name !== '!') return undefined;
    const operator = cursor.take();
    return (element) => special(operator + shortForm(element));
  },
  readLeaf(cursor) {
    switch (cursor.name ?? '') {
      case 'PEG_STRING':
        return terminal(unquote(cursor.take()));
      case 'PEG_ID':
        return nonterminal(cursor.take());
      case '.':
        return special(cursor.take());
      default:
        return cursor.fail('a literal, a name, a dot, or an opening parenthesis');
    }
  },
  readSuffix(cursor, element) {
    const suffix = suffixes.get(cursor.name ?? '');
    if (!suffix) return { element };
    cursor.i++;
    return { element: suffix(element) };
  },
};

const suffixes: ReadonlyMap<string, (element: Expression) => Expression> = new Map([
  ['?', optional],
  ['*', (element) => repetition(element, 0)],
  ['+', (element) => repetition(element, 1)],
]);

/** How the operand of a look ahead is told in a few letters. */
function shortForm(expression: Expression): string {
  if ('value' in expression) return `"${expression.value}"`;
  if ('name' in expression) return expression.name;
  return 'text' in expression ? expression.text : '(...)';
}

export const peg: Notation = {
  table: [
    headerToken('railroad-peg-beta', id),
    literalToken('<-'),
    literalToken(';'),
    literalToken('/'),
    literalToken('&'),
    literalToken('!'),
    literalToken('?'),
    literalToken('*'),
    literalToken('+'),
    literalToken('('),
    literalToken(')'),
    literalToken('.'),
    ...documentTokens,
    id,
    quotedToken('PEG_STRING'),
    ...hiddenTokens,
    { name: 'PEG_LINE_COMMENT', pattern: /#[^\n\r]*/, first: '#', hidden: true },
  ],
  name: 'PEG_ID',
  equals: ['<-'],
  readExpression: (cursor) => readChoice(cursor, syntax),
  unquote,
};
