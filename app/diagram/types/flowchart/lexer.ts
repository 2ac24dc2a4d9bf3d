import { findOrEnd, lineEndAt } from '../../kit/lexer-routines';
import type { TokenArrays } from '../../kit/token-arrays';
import { isUnicodeLetter } from '../../kit/unicode-letters';
import { flowchartDialect, type FlowDialect, type FlowMode, type WordRule } from './dialect';
import { commentPattern, FlowLexer, type Sign } from './flow-lexer';
import { ellipseText, linkText, nodeText, trapezoidText } from './text-modes';
import { token } from './tokens';

/** Takes what stands at the lexer's place; false where nothing may stand. */
type Mode = (lexer: FlowLexer) => boolean;

const modes: Readonly<Record<FlowMode, Mode>> = {
  main: mainMode,
  header: headerMode,
  nodeText,
  ellipseText,
  trapezoidText,
  linkText,
  string: stringMode,
  markdownString: markdownStringMode,
  titleValue: lineValue(token.acc_title_value),
  descriptionValue: lineValue(token.acc_descr_value),
  descriptionBlock: upTo('}', token.acc_descr_multiline_value),
  clickTarget: clickTargetMode,
  callbackName: callbackNameMode,
  callbackArguments: upTo(')', token.CALLBACKARGS),
  shapeData: shapeDataMode,
  shapeDataString: shapeDataStringMode,
};

/** What stands for a text that ended too early. */
const lastTokens: ReadonlyMap<FlowMode, number> = new Map([
  ['main', token.EOF],
  ['titleValue', token.acc_title_value],
  ['descriptionValue', token.acc_descr_value],
  ['descriptionBlock', token.acc_descr_multiline_value],
  ['clickTarget', token.CLICK],
  ['callbackName', token.CALLBACKNAME],
  ['callbackArguments', token.CALLBACKARGS],
]);

/** Cuts a flowchart, or a text in a dialect of it, into tokens: up to "$end", or to "INVALID" where none fits. */
export function lexFlowchart(text: string, dialect: FlowDialect = flowchartDialect): TokenArrays {
  const lexer = new FlowLexer(text, dialect);
  while (!lexer.atEnd) {
    if (modes[lexer.mode](lexer)) continue;
    lexer.emit(token.INVALID);
    return lexer.tokens;
  }
  const last = lastTokens.get(lexer.mode);
  if (last !== undefined) lexer.emit(last);
  lexer.emit(token.$end);
  return lexer.tokens;
}

const words: ReadonlyMap<string, readonly WordRule[]> = new Map<string, readonly WordRule[]>([
  ['accTitle', [{ kind: token.acc_title, rest: /\s*:\s*/y, mode: 'titleValue' }]],
  [
    'accDescr',
    [
      { kind: token.acc_descr, rest: /\s*:\s*/y, mode: 'descriptionValue' },
      { rest: /\s*\{\s*/y, mode: 'descriptionBlock' },
    ],
  ],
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
  if (dialect.comment !== undefined && lexer.take(dialect.comment, commentPattern)) return true;
  if (lexer.startsWith('@{')) {
    lexer.emit(token.SHAPE_DATA, lexer.at + 2, '');
    lexer.enter('shapeData');
    return true;
  }
  return (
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
      lexer.takeLink() || lexer.take(token.NEWLINE, lineBreaks) || lexer.take(token.SPACE, blanks)
    );
  }
  if ('xo<-=.~'.includes(lexer.char) && lexer.takeLink()) return true;
  if (isUnicodeLetter(lexer.char.charCodeAt(0))) {
    lexer.emit(token.UNICODE_TEXT, lexer.at + 1);
    return true;
  }
  return (
    lexer.take(token.NUM, digits) ||
    lexer.take(token.DOWN, loneV) ||
    lexer.takeSign(leadingSigns) ||
    lexer.take(token.NODE_STRING, nodeName) ||
    lexer.openText() ||
    lexer.openOuterText() ||
    lexer.takeSign(otherSigns)
  );
}

const lineStart = /\s*\n/y;
const direction = /\s*(?:(?:LR|RL|TB|BT|TD|BR|v)\b|[<>^])/y;

function headerMode(lexer: FlowLexer): boolean {
  if (lexer.take(token.NODIR, lineStart) || lexer.take(token.DIR, direction)) {
    lexer.leave();
    return true;
  }
  return lexer.openString() || lexer.takeBareLink() || lexer.openText() || lexer.openOuterText();
}

function stringMode(lexer: FlowLexer): boolean {
  if (lexer.startsWith('"`')) return lexer.openString();
  if (lexer.char === '"') return close(lexer, 1);
  lexer.emit(token.STR, findOrEnd(lexer.text, '"', lexer.at));
  return true;
}

const markdownPiece = /[^"`]+/y;

function markdownStringMode(lexer: FlowLexer): boolean {
  if (lexer.startsWith('`"')) return close(lexer, 2);
  return lexer.openString() || lexer.take(token.MD_STR, markdownPiece);
}

/** Passes the sign that ends a mode and makes no token. */
function close(lexer: FlowLexer, length: number): true {
  lexer.at += length;
  lexer.leave();
  return true;
}

/** A value that ends with its line. */
function lineValue(kind: number): Mode {
  return (lexer) => {
    lexer.emit(kind, lineEndAt(lexer.text, lexer.at));
    lexer.leave();
    return true;
  };
}

/** A value that ends at a sign. */
function upTo(sign: string, kind: number): Mode {
  return (lexer) => {
    if (lexer.char === sign) return close(lexer, 1);
    lexer.emit(kind, findOrEnd(lexer.text, sign, lexer.at));
    return true;
  };
}

const targets = /\S+/y;

function clickTargetMode(lexer: FlowLexer): boolean {
  if (lexer.isAtSpace) return close(lexer, 1);
  return lexer.openString() || lexer.take(token.CLICK, targets);
}

const noArguments = /\(\s*\)/y;

function callbackNameMode(lexer: FlowLexer): boolean {
  if (lexer.char !== '(') {
    lexer.emit(token.CALLBACKNAME, findOrEnd(lexer.text, '(', lexer.at));
    return true;
  }
  const end = lexer.endOf(noArguments);
  close(lexer, end < 0 ? 1 : end - lexer.at);
  if (end < 0) lexer.enter('callbackArguments');
  return true;
}

const shapeDataPiece = /[^"^}]+/y;

function shapeDataMode(lexer: FlowLexer): boolean {
  if (lexer.char === '}') return close(lexer, 1);
  if (lexer.char !== '"') return lexer.take(token.SHAPE_DATA, shapeDataPiece);
  lexer.emit(token.SHAPE_DATA, lexer.at + 1);
  lexer.enter('shapeDataString');
  return true;
}

function shapeDataStringMode(lexer: FlowLexer): boolean {
  if (lexer.char === '"') {
    lexer.emit(token.SHAPE_DATA, lexer.at + 1);
    lexer.leave();
    return true;
  }
  const end = findOrEnd(lexer.text, '"', lexer.at);
  const text = lexer.text.slice(lexer.at, end).replace(/\n\s*/g, '<br/>');
  lexer.emit(token.SHAPE_DATA, end, text);
  return true;
}
