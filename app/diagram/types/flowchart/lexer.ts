import { accRules, lastAccTokens, openAccStatement } from '../../kit/reading/acc-statements';
import { callbackRules, lastCallbackTokens } from '../../kit/reading/callback-modes';
import { closeMode, lexByModes, takeMatch, type LexerRules } from '../../kit/reading/lexer-modes';
import { findOrEnd } from '../../kit/reading/lexer-routines';
import { openShapeData, shapeDataRules } from '../../kit/reading/shape-data-modes';
import type { TokenArrays } from '../../kit/reading/token-arrays';
import { isUnicodeLetter } from '../../kit/reading/unicode-letters';
import { flowchartDialect, type FlowDialect, type FlowMode, type WordRule } from './dialect';
import { commentPattern, FlowLexer, type Sign } from './flow-lexer';
import { ellipseText, linkText, nodeText, trapezoidText } from './text-modes';
import { token } from './tokens';

const rules: Readonly<Record<FlowMode, LexerRules<FlowLexer>>> = {
  main: mainMode,
  header: headerMode,
  nodeText,
  ellipseText,
  trapezoidText,
  linkText,
  string: stringMode,
  markdownString: markdownStringMode,
  clickTarget: clickTargetMode,
  ...accRules(token.acc_title),
  ...callbackRules(token.CALLBACKNAME),
  ...shapeDataRules(token.SHAPE_DATA),
};

/** What stands for a text that ended too early. */
const lastTokens = new Map<FlowMode, number>([
  ['main', token.EOF],
  ['clickTarget', token.CLICK],
  ...lastAccTokens(token.acc_title),
  ...lastCallbackTokens(token.CALLBACKNAME),
]);

/** Cuts a flowchart, or a text in a dialect of it, into tokens: up to "$end", or to "INVALID" where none fits. */
export const lexFlowchart = (text: string, dialect: FlowDialect = flowchartDialect): TokenArrays =>
  lexByModes(new FlowLexer(text, dialect), rules, lastTokens, {
    end: token.$end,
    invalid: token.INVALID,
  });

const words: ReadonlyMap<string, readonly WordRule[]> = new Map<string, readonly WordRule[]>([
  ['call', [{ rest: /\s+/y, mode: 'callbackName' }]],
  ['click', [{ rest: /\s+/y, mode: 'clickTarget' }]],
  ['href', [{ kind: token.HREF, rest: /\s/y }]],
  ['class', [{ kind: token.CLASS }]],
  ['classDef', [{ kind: token.CLASSDEF }]],
  ['default', [{ kind: token.DEFAULT }]],
  ['interpolate', [{ kind: token.INTERPOLATE }]],
  ['linkStyle', [{ kind: token.LINKSTYLE }]],
  ['style', [{ kind: token.STYLE }]],
  ...['_self', '_blank', '_parent', '_top'].map(
    (word) => [word, [{ kind: token.LINK_TARGET }]] as const,
  ),
]);

function mainMode(lexer: FlowLexer): boolean {
  const { dialect } = lexer;
  if (dialect.comment !== undefined && takeMatch(lexer, dialect.comment, commentPattern))
    return true;
  return (
    openShapeData(lexer, token.SHAPE_DATA) ||
    openAccStatement(lexer, token.acc_title) ||
    takeWord(lexer) ||
    lexer.openString() ||
    takeDirection(lexer) ||
    takeLinkId(lexer) ||
    takeSign(lexer)
  );
}

const wordPattern = /\w+/y;

function takeWord(lexer: FlowLexer): boolean {
  const { at, dialect } = lexer;
  const end = lexer.endOf(wordPattern);
  if (end < 0) return false;
  const word = lexer.text.slice(at, end);
  for (const rule of dialect.words.get(word) ?? words.get(word) ?? []) {
    const ruleEnd = rule.rest ? lexer.endOf(rule.rest, end) : end;
    if (ruleEnd < 0) continue;
    if (rule.kind === undefined) lexer.at = ruleEnd;
    else lexer.emit(rule.kind, ruleEnd);
    if (rule.mode && !(rule.mode === 'header' && lexer.hasHeader)) lexer.enter(rule.mode);
    lexer.hasHeader ||= rule.mode === 'header';
    return true;
  }
  return false;
}

/** A line with a direction phrase anywhere in it is a direction statement, whatever else it says. */
function takeDirection(lexer: FlowLexer): boolean {
  const line = lexer.directions.from(lexer.at);
  if (!line) return false;
  // Their tokens follow each other in the order in which directions are tried.
  lexer.emit(token.direction_tb + line.direction, line.end);
  return true;
}

/** "e1@" names the link that follows. */
function takeLinkId(lexer: FlowLexer): boolean {
  const end = lexer.linkIdEnd();
  if (end < 0) return false;
  lexer.emit(token.LINK_ID, end);
  return true;
}

const lineBreaks = /(?:\r?\n)+/y;
const blanks = /[^\S\n\r]+/y;
const digits = /\d+/y;
const loneV = /v(?!\w)/y;
const nodeName = /(?:[A-Za-z0-9!"#$%&'*+.?\\_`/]|-(?![->.]))+/y;

/** Signs that come before a node's name, though some of them may stand inside one. */
const leadingSigns: readonly Sign[] = [
  ['#', token.BRKT],
  [':::', token.STYLE_SEPARATOR],
  [':', token.COLON],
  ['&', token.AMP],
  [';', token.SEMI],
  [',', token.COMMA],
  ['*', token.MULT],
  ['^', token.UP],
  ['\\|', token.SEP],
  ['[|', token.VERTEX_WITH_PROPS_START],
];

/** Signs where neither a link nor a name begins. */
const otherSigns: readonly Sign[] = [
  ['<', token.TAGSTART],
  ['-', token.MINUS],
];

function takeSign(lexer: FlowLexer): boolean {
  if (lexer.isAtSpace) {
    return (
      lexer.takeLink() ||
      takeMatch(lexer, token.NEWLINE, lineBreaks) ||
      takeMatch(lexer, token.SPACE, blanks)
    );
  }
  if ('xo<-=.~'.includes(lexer.char) && lexer.takeLink()) return true;
  if (isUnicodeLetter(lexer.char.charCodeAt(0))) {
    lexer.emit(token.UNICODE_TEXT, lexer.at + 1);
    return true;
  }
  return (
    takeMatch(lexer, token.NUM, digits) ||
    takeMatch(lexer, token.DOWN, loneV) ||
    lexer.takeSign(leadingSigns) ||
    takeMatch(lexer, token.NODE_STRING, nodeName) ||
    lexer.openText() ||
    lexer.openOuterText() ||
    lexer.takeSign(otherSigns)
  );
}

const lineStart = /\s*\n/y;
const direction = /\s*(?:(?:LR|RL|TB|BT|TD|BR|v)\b|[<>^])/y;

function headerMode(lexer: FlowLexer): boolean {
  if (takeMatch(lexer, token.NODIR, lineStart) || takeMatch(lexer, token.DIR, direction)) {
    lexer.leave();
    return true;
  }
  return lexer.openString() || lexer.takeBareLink() || lexer.openText() || lexer.openOuterText();
}

function stringMode(lexer: FlowLexer): boolean {
  if (lexer.startsWith('"`')) return lexer.openString();
  if (lexer.char === '"') return closeMode(lexer, 1);
  lexer.emit(token.STR, findOrEnd(lexer.text, '"', lexer.at));
  return true;
}

const markdownPiece = /[^"`]+/y;

function markdownStringMode(lexer: FlowLexer): boolean {
  if (lexer.startsWith('`"')) return closeMode(lexer, 2);
  return lexer.openString() || takeMatch(lexer, token.MD_STR, markdownPiece);
}

const targets = /\S+/y;

function clickTargetMode(lexer: FlowLexer): boolean {
  if (lexer.isAtSpace) return closeMode(lexer, 1);
  return lexer.openString() || takeMatch(lexer, token.CLICK, targets);
}
