import {
  accRules,
  lastAccTokens,
  openAccStatement,
  type AccMode,
} from '../../kit/reading/acc-statements';
import { DirectionLines } from '../../kit/reading/direction-lines';
import { HandLexer } from '../../kit/reading/hand-lexer';
import { closeMode, lexByModes, takeMatch, type LexerRules } from '../../kit/reading/lexer-modes';
import { findOrEnd, lineEndAt, skipSpaces } from '../../kit/reading/lexer-routines';
import type { TokenArrays } from '../../kit/reading/token-arrays';
import { headerTokens, macroTokens, token } from './tokens';

type Mode = 'main' | 'macro' | 'arguments' | 'string' | 'key' | 'value' | AccMode;

class C4Lexer extends HandLexer<Mode> {
  readonly directions: DirectionLines;

  constructor(text: string) {
    super(text, 'main');
    this.directions = new DirectionLines(text, ['TB', 'BT', 'RL', 'LR']);
  }
}

const rules: Readonly<Record<Mode, LexerRules<C4Lexer>>> = {
  main: mainMode,
  macro: macroMode,
  arguments: argumentsMode,
  string: stringMode,
  key: keyMode,
  value: valueMode,
  ...accRules(token.acc_title),
};

const lastTokens = new Map<Mode, number>([
  ['main', token.EOF],
  ['macro', token.EOF_IN_STRUCT],
  ...lastAccTokens(token.acc_title),
]);

/** Cuts a C4 diagram into tokens: up to "$end", or to "INVALID" where none fits. */
export const lexC4 = (text: string): TokenArrays =>
  lexByModes(new C4Lexer(text), rules, lastTokens, { end: token.$end, invalid: token.INVALID });

const lineBreak = /\s*\n/y;
const emptyTitle = /title[ \t]*(?=\n|$)/y;
const title = /title\s[^#\n;]+/y;
const description = /accDescription\s[^#\n;]+/y;
const wordPattern = /\w+/y;
const braces = { open: /\{/y, close: /\}/y };

function mainMode(lexer: C4Lexer): boolean {
  const { text, at } = lexer;
  // A line that names a direction is taken whole; no C4 diagram has one.
  const direction = lexer.directions.from(at);
  if (direction) {
    lexer.emit(token.direction_tb + direction.direction, direction.end);
    return true;
  }
  if (takeMatch(lexer, token.NEWLINE, lineBreak)) return true;
  const next = text.startsWith('%%', at) ? lineEndAt(text, at) : skipSpaces(text, at);
  emptyTitle.lastIndex = at;
  if (next > at || emptyTitle.test(text)) {
    lexer.at = Math.max(next, emptyTitle.lastIndex);
    return true;
  }
  return (
    takeMatch(lexer, token.title, title) ||
    takeMatch(lexer, token.accDescription, description) ||
    openAccStatement(lexer, token.acc_title) ||
    takeMatch(lexer, token.LBRACE, braces.open) ||
    takeMatch(lexer, token.RBRACE, braces.close) ||
    takeWord(lexer)
  );
}

function takeWord(lexer: C4Lexer): boolean {
  const { text, at } = lexer;
  wordPattern.lastIndex = at;
  const word = wordPattern.exec(text)?.[0] ?? '';
  const macro = macroTokens.get(word);
  const kind = macro ?? headerTokens.get(word);
  if (kind === undefined) return false;
  lexer.emit(kind, at + word.length);
  if (macro !== undefined) lexer.enter('macro');
  return true;
}

function macroMode(lexer: C4Lexer): boolean {
  const { text, at } = lexer;
  if (text.charAt(at) !== '(') return false;
  lexer.at++;
  lexer.leave();
  lexer.enter('arguments');
  if (text.charAt(skipSpaces(text, at + 1)) === ',') lexer.emit(token.ATTRIBUTE_EMPTY);
  return true;
}

/** An argument without quotes ends at a comma, or at the parenthesis that ends its statement. */
const argumentEnd = /,|\)(?=[ \t]*(?:[{\n%]|$))/g;

function argumentsMode(lexer: C4Lexer): boolean {
  const { text } = lexer;
  const at = skipSpaces(text, lexer.at);
  lexer.at = at;
  const sign = text.charAt(at);
  if (sign === ')') return closeMode(lexer, 1);
  if (sign === ',') {
    const next = skipSpaces(text, at + 1);
    if (text.charAt(next) === ',') lexer.emit(token.ATTRIBUTE_EMPTY, next);
    else lexer.at = next;
  } else if (text.startsWith('""', at)) {
    lexer.emit(token.ATTRIBUTE_EMPTY, at + 2);
  } else if (sign === '"' || sign === '$') {
    lexer.at++;
    lexer.enter(sign === '"' ? 'string' : 'key');
  } else if (sign) {
    argumentEnd.lastIndex = at;
    const end = argumentEnd.exec(text)?.index ?? text.length;
    lexer.emit(token.STR, end);
  }
  return true;
}

function stringMode(lexer: C4Lexer): boolean {
  const { text, at } = lexer;
  const end = findOrEnd(text, '"', at);
  lexer.emit(token.STR, end);
  return closeMode(lexer, 1);
}

function keyMode(lexer: C4Lexer): boolean {
  lexer.emit(token.STR_KEY, findOrEnd(lexer.text, '=', lexer.at));
  lexer.leave();
  lexer.enter('value');
  return true;
}

const valueStart = /=\s*"/y;

function valueMode(lexer: C4Lexer): boolean {
  valueStart.lastIndex = lexer.at;
  if (!valueStart.test(lexer.text)) return false;
  lexer.at = valueStart.lastIndex;
  lexer.emit(token.STR_VALUE, findOrEnd(lexer.text, '"', lexer.at));
  return closeMode(lexer, 1);
}
