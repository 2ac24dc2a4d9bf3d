import { DravikError } from '../../engine/dravik-error';
import type { DocumentTexts } from '../../kit/reading/document-texts';
import { kindsOf, readDocumentText } from '../../kit/reading/table-grammar';
import { tokenizeByTable } from '../../kit/reading/table-tokenizer';
import { TokenCursor } from '../../kit/reading/token-cursor';
import type { RailroadModel, RailroadRule } from './model';
import type { Notation } from './notations/notation';
import { abnf } from './notations/abnf';
import { calls } from './notations/calls';
import { ebnf } from './notations/ebnf';
import { peg } from './notations/peg';

const notations: ReadonlyMap<string, Notation> = new Map([
  ['', calls],
  ['ebnf-', ebnf],
  ['abnf-', abnf],
  ['peg-', peg],
]);

export function parseRailroad(text: string, title: string | undefined): RailroadModel {
  const [, variant] = /^\s*railroad-(ebnf-|abnf-|peg-|)beta/i.exec(text) ?? [];
  const notation = notations.get(variant?.toLowerCase() ?? 'none');
  if (!notation) {
    const message = 'No railroad diagram keyword found.';
    throw new DravikError(message, 'syntax', { type: 'railroad' });
  }
  const { table, unquote } = notation;
  const cursor = new TokenCursor(tokenizeByTable(text, table, 'railroad'), table, 'railroad');
  // The header is the first token of every table.
  cursor.expect(0);
  const texts: DocumentTexts = {};
  while (readDocumentText(cursor, texts));
  const ownTitle = texts.title?.replace(/^(["']).*\1$/s, unquote);
  const rules: RailroadRule[] = [];
  while (cursor.kind >= 0) rules.push(readRule(cursor, notation));
  return { type: 'railroad', ...texts, title: ownTitle || title, rules };
}

/** "name = expression ;" */
function readRule(
  cursor: TokenCursor,
  { table, name: nameToken, equals, readExpression }: Notation,
): RailroadRule {
  const kindOf = kindsOf(table);
  const name = cursor.expect(kindOf(nameToken));
  const sign = equals.find((each) => each === cursor.name) ?? equals.at(-1) ?? '';
  cursor.expect(kindOf(sign));
  const definition = readExpression(cursor);
  cursor.expect(kindOf(';'));
  return { name, definition };
}
