import { kindsOf } from '../../../kit/reading/table-grammar';
import { literalToken } from '../../../kit/reading/table-tokens';
import type { TokenCursor } from '../../../kit/reading/token-cursor';
import {
  choiceOf,
  nonterminal,
  optional,
  repetition,
  sequenceOf,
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

const id = nameToken('RR_ID');

const table = [
  headerToken('railroad-beta', id),
  ...(
    [
      'nonterminal',
      'zeroOrMore',
      'oneOrMore',
      'sequence',
      'optional',
      'terminal',
      'special',
      'choice',
    ] as const
  ).map((word) => literalToken(word, id)),
  literalToken('='),
  literalToken(';'),
  literalToken('('),
  literalToken(','),
  literalToken(')'),
  ...documentTokens,
  id,
  quotedToken('RR_STRING'),
  ...hiddenTokens,
  blockCommentToken,
];

const kindOf = kindsOf(table);

const leaves: ReadonlyMap<string, (text: string) => Expression> = new Map([
  ['terminal', terminal],
  ['nonterminal', nonterminal],
  ['special', special],
]);

const lists: ReadonlyMap<string, (elements: readonly Expression[]) => Expression> = new Map([
  ['sequence', sequenceOf],
  ['choice', choiceOf],
]);

const wraps: ReadonlyMap<string, (element: Expression) => Expression> = new Map([
  ['optional', optional],
  ['zeroOrMore', (element) => repetition(element, 0)],
  ['oneOrMore', (element) => repetition(element, 1)],
]);

/** 'sequence(terminal("a"), optional(nonterminal("b")))', as deep as its author likes. */
function readCalls(cursor: TokenCursor): Expression {
  const open: { readonly word: string; readonly elements: Expression[] }[] = [];
  for (;;) {
    const word = cursor.name ?? '';
    const leaf = leaves.get(word);
    if (!leaf && !lists.has(word) && !wraps.has(word)) cursor.fail('an expression');
    cursor.i++;
    cursor.expect(kindOf('('));
    if (!leaf) {
      open.push({ word, elements: [] });
      continue;
    }
    let element = leaf(unquote(cursor.expect(kindOf('RR_STRING'))));
    cursor.expect(kindOf(')'));
    for (;;) {
      const call = open.at(-1);
      if (!call) return element;
      call.elements.push(element);
      const list = lists.get(call.word);
      if (list && cursor.accept(kindOf(','))) break;
      cursor.expect(kindOf(')'));
      open.pop();
      element = list?.(call.elements) ?? wraps.get(call.word)?.(element) ?? element;
    }
  }
}

/** The notation in which rules are written as calls. */
export const calls: Notation = {
  table,
  name: 'RR_ID',
  equals: ['='],
  readExpression: readCalls,
  unquote,
};
