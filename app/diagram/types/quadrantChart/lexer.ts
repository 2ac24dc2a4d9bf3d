import { isSpaceCode } from '../../engine/character-tests';
import {
  accRules,
  lastAccTokens,
  openAccStatement,
  type AccMode,
} from '../../kit/reading/acc-statements';
import { HandLexer } from '../../kit/reading/hand-lexer';
import {
  closeMode,
  lexByModes,
  lineValue,
  passMatch,
  signRule,
  takeMatch,
  valueUpTo,
  type LexerRules,
} from '../../kit/reading/lexer-modes';
import { lineEndAt, matchEnd, runEnds, skipSpaces } from '../../kit/reading/lexer-routines';
import type { TokenArrays } from '../../kit/reading/token-arrays';
import { token } from './tokens';

type Mode =
  | 'main'
  | 'titleValue'
  | 'string'
  | 'markdown'
  | 'className'
  | 'point'
  | 'afterX'
  | 'pointY'
  | AccMode;

/** Every blank of a long run is asked what comes after the run. */
class QuadrantLexer extends HandLexer<Mode> {
  readonly blanksEnd = runEnds((code) => code === 32);
  readonly dashesEnd = runEnds((code) => code === 45);
  readonly spacesEnd = runEnds(isSpaceCode);
  readonly spacesEndAfterColon = runEnds(isSpaceCode);
}

const rules: Readonly<Record<Mode, LexerRules<QuadrantLexer>>> = {
  main: mainMode,
  titleValue: lineValue(token.title_value),
  string: valueUpTo('"', token.STR),
  markdown: (lexer) =>
    lexer.text.startsWith('`"', lexer.at)
      ? closeMode(lexer, 2)
      : takeMatch(lexer, token.MD_STR, /[^`"]+/y),
  className: (lexer) => takeLast(lexer, token.class_name, /\w+/y),
  point: pointMode,
  afterX(lexer) {
    if (!passMatch(lexer, /\s*,\s*/y)) return false;
    lexer.mode = 'pointY';
    return true;
  },
  pointY: (lexer) => takeLast(lexer, token.point_y, coordinate),
  ...accRules(token.acc_title),
};

/** What stands for a statement that the end of the text cut off. */
const lastTokens = new Map<Mode, number>([
  ['main', token.EOF],
  ['titleValue', token.title_value],
  ['string', token.STR],
  ...lastAccTokens(token.acc_title),
]);

/** Cuts a quadrant chart into tokens: up to "$end", or to "INVALID" where none fits. */
export const lexQuadrantChart = (text: string): TokenArrays =>
  lexByModes(new QuadrantLexer(text, 'main'), rules, lastTokens, {
    end: token.$end,
    invalid: token.INVALID,
  });

/** From 0 to 1; 1 has no decimals. */
const coordinate = /1|0(?:\.\d+)?/y;

/** Takes the only token of a mode. */
function takeLast(lexer: QuadrantLexer, kind: number, pattern: RegExp): boolean {
  if (!takeMatch(lexer, kind, pattern)) return false;
  lexer.leave();
  return true;
}

function pointMode(lexer: QuadrantLexer): boolean {
  if (takeMatch(lexer, token.point_x, coordinate)) lexer.enter('afterX');
  else if (passMatch(lexer, /\s*\] */y)) lexer.leave();
  else return false;
  return true;
}

/** These take the blanks on both sides with them. */
const paddedKeywords: readonly (readonly [kind: number, pattern: RegExp])[] = [
  [token['X-AXIS'], /x-axis */iy],
  [token['Y-AXIS'], /y-axis */iy],
  [token.QUADRANT_1, /quadrant-1 */iy],
  [token.QUADRANT_2, /quadrant-2 */iy],
  [token.QUADRANT_3, /quadrant-3 */iy],
  [token.QUADRANT_4, /quadrant-4 */iy],
  [token.QUADRANT, /quadrantChart */iy],
];

/** Signs that lead into a mode of their own. */
const openers: readonly (readonly [sign: string, mode: Mode])[] = [
  ['"`', 'markdown'],
  ['"', 'string'],
  [':::', 'className'],
];

const runs: readonly (readonly [kind: number, pattern: RegExp])[] = [
  [token.ALPHA, /[a-z]+/iy],
  [token.UNICODE_TEXT, /[\u0080-\uffff]+/y],
  [token.NUM, /\d+/y],
  [token.SPACE, /[ \t\v\f]/y],
  [token.PUNCTUATION, /[!$%'`?\\/]/y],
];

const takeSign = signRule(token);

function mainMode(lexer: QuadrantLexer): boolean {
  const { text, at } = lexer;
  if (text.startsWith('%%', at)) {
    lexer.at = lineEndAt(text, at);
    return true;
  }
  return (
    takeMatch(lexer, token.NEWLINE, /\n+/y) ||
    takeTitle(lexer) ||
    openAccStatement(lexer, token.acc_title, true) ||
    takePaddedKeyword(lexer) ||
    takeMatch(lexer, token.CLASSDEF, /classDef\b/iy) ||
    openMode(lexer) ||
    openPoint(lexer) ||
    runs.some(([kind, pattern]) => takeMatch(lexer, kind, pattern)) ||
    takeSign(lexer)
  );
}

function takeTitle(lexer: QuadrantLexer): boolean {
  if (!takeMatch(lexer, token.title, /title\b/iy)) return false;
  lexer.enter('titleValue');
  return true;
}

function takePaddedKeyword(lexer: QuadrantLexer): boolean {
  const { text, at } = lexer;
  const start = lexer.blanksEnd(text, at);
  const arrowHead = lexer.dashesEnd(text, start);
  if (arrowHead - start >= 2 && text.charAt(arrowHead) === '>') {
    lexer.emit(token['AXIS-TEXT-DELIMITER'], lexer.blanksEnd(text, arrowHead + 1));
    return true;
  }
  for (const [kind, pattern] of paddedKeywords) {
    const end = matchEnd(pattern, text, start);
    if (end < 0) continue;
    lexer.emit(kind, end);
    return true;
  }
  return false;
}

function openMode(lexer: QuadrantLexer): boolean {
  const opener = openers.find(([sign]) => lexer.text.startsWith(sign, lexer.at));
  if (!opener) return false;
  const [sign, mode] = opener;
  lexer.at += sign.length;
  lexer.enter(mode);
  return true;
}

/** A colon before a bracket: the place of a point follows. */
function openPoint(lexer: QuadrantLexer): boolean {
  const { text, at } = lexer;
  const colon = lexer.spacesEnd(text, at);
  if (text.charAt(colon) !== ':') return false;
  const bracket = lexer.spacesEndAfterColon(text, colon + 1);
  if (text.charAt(bracket) !== '[') return false;
  lexer.emit(token.point_start, skipSpaces(text, bracket + 1));
  lexer.enter('point');
  return true;
}
