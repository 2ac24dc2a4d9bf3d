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
  takeMatch,
  valueUpTo,
  type LexerRules,
} from '../../kit/reading/lexer-modes';
import { skipSpaces } from '../../kit/reading/lexer-routines';
import type { TokenArrays } from '../../kit/reading/token-arrays';
import { token } from './tokens';

type BlockMode =
  | 'main'
  | 'string'
  | 'markdown'
  | 'shape'
  | 'arrowLabel'
  | 'arrowDirections'
  | 'linkLabel'
  | 'classDefName'
  | 'classDefValue'
  | 'classTargets'
  | 'className'
  | 'styleTargets'
  | 'styleValue'
  | AccMode;

type BlockLexer = HandLexer<BlockMode>;
type Rules = LexerRules<BlockLexer>;

const rules: Readonly<Record<BlockMode, Rules>> = {
  main,
  string: valueUpTo('"', token.STR),
  markdown,
  shape: (lexer) => openString(lexer) || closeWith(lexer, token.NODE_DEND, closingBracket),
  arrowLabel,
  arrowDirections,
  linkLabel,
  classDefName,
  classDefValue: lineValue(token.CLASSDEF_STYLEOPTS),
  classTargets: targets(token.CLASSENTITY_IDS, 'className'),
  className: lineValue(token.STYLECLASS),
  styleTargets: targets(token.STYLE_ENTITY_IDS, 'styleValue'),
  styleValue: lineValue(token.STYLE_DEFINITION_DATA),
  ...accRules(token.acc_title),
};

/** What stands for a text that ended too early. */
const lastTokens = new Map<BlockMode, number>([
  ['main', token.EOF],
  ['string', token.STR],
  ['classDefValue', token.CLASSDEF_STYLEOPTS],
  ['className', token.STYLECLASS],
  ['styleValue', token.STYLE_DEFINITION_DATA],
  ...lastAccTokens(token.acc_title),
]);

/** Cuts a block diagram into tokens: up to "$end", or to "INVALID" where none fits. */
export const lexBlockDiagram = (text: string): TokenArrays =>
  lexByModes(new HandLexer<BlockMode>(text, 'main'), rules, lastTokens, {
    end: token.$end,
    invalid: token.INVALID,
  });

const lines = '--+[xo>]|---+|==+[xo>]|===+|-\\.+-[xo>]?';
const link = new RegExp(`<?(?:${lines})\\s*|<\\.+-[xo>]?\\s*`, 'y');
/** The second half of a link around a text may begin with any marker, or with the dots of the first half. */
const closingLink = new RegExp(`\\s*[<xo]?(?:${lines}|\\.+-[xo>]?)\\s*`, 'y');
const openingLink = /<?(?:--|-\.|==)\s*/y;

const openingBracket = /-\)|\(-|\(\[|\({1,3}|\)\)?|\{\{?|>|\[[[|(\\/]?/y;
const closingBracket = /\(-|\({1,3}|\){2,3}|\)\]?|\}\}?|-\)|\][\])>]?|[\\/]\]/y;

/** Up to a blank or a sign of the language. */
const name = /[^\s():<=>[{}-]+/y;
const names = /[^\s,]+(?:,\s*[^\s,]+)*/y;

/** Tokens that are a word of their own, each with its pattern. */
const words: readonly (readonly [kind: number, pattern: RegExp])[] = [
  [token['id-block'], /block:/y],
  [token.BLOCK_DIAGRAM_KEY, /block(?:-beta)?(?![\w\p{L}])/uy],
  [token.DEFAULT, /default(?![\w\p{L}])/uy],
  [token.LINKSTYLE, /linkStyle(?![\w\p{L}])/uy],
  [token.INTERPOLATE, /interpolate(?![\w\p{L}])/uy],
  [token.end, /end(?![\w\p{L}])\s*/uy],
];

const columns = /columns\s+(?:auto(?![\w\p{L}])|(\d+))/uy;
const spaces = /space(?::(\d+)|(?![\w\p{L}]))/uy;
const size = /:(\d+)/y;

/** Takes what the pattern matches; the digits in it are the token's text, or `fallback` where there are none. */
function takeNumber(lexer: BlockLexer, kind: number, pattern: RegExp, fallback: string): boolean {
  pattern.lastIndex = lexer.at;
  const match = pattern.exec(lexer.text);
  if (!match) return false;
  lexer.emit(kind, pattern.lastIndex, match[1] ?? fallback);
  return true;
}

/** Takes a keyword with the blanks after it, and enters the mode that reads the rest. */
function takeKeyword(lexer: BlockLexer, word: string, kind: number, mode: BlockMode): boolean {
  const { text, at } = lexer;
  const blank = at + word.length;
  const end = text.startsWith(word, at) ? skipSpaces(text, blank) : blank;
  if (end === blank) return false;
  lexer.emit(kind, end);
  lexer.enter(mode);
  return true;
}

function openWith(lexer: BlockLexer, kind: number, pattern: RegExp, mode: BlockMode): boolean {
  const isTaken = takeMatch(lexer, kind, pattern);
  if (isTaken) lexer.enter(mode);
  return isTaken;
}

function closeWith(lexer: BlockLexer, kind: number, pattern: RegExp): boolean {
  const isTaken = takeMatch(lexer, kind, pattern);
  if (isTaken) lexer.leave();
  return isTaken;
}

function openString(lexer: BlockLexer): boolean {
  const { text, at } = lexer;
  if (text.charAt(at) !== '"') return false;
  const isMarkdown = text.charAt(at + 1) === '`';
  lexer.at += isMarkdown ? 2 : 1;
  lexer.enter(isMarkdown ? 'markdown' : 'string');
  return true;
}

function skipBlanks(lexer: BlockLexer): boolean {
  const start = lexer.at;
  lexer.at = skipSpaces(lexer.text, start);
  return lexer.at > start;
}

function main(lexer: BlockLexer): boolean {
  return (
    skipBlanks(lexer) ||
    words.some(([kind, pattern]) => takeMatch(lexer, kind, pattern)) ||
    takeNumber(lexer, token.COLUMNS, columns, '-1') ||
    takeNumber(lexer, token.SPACE_BLOCK, spaces, '1') ||
    takeKeyword(lexer, 'classDef', token.classDef, 'classDefName') ||
    takeKeyword(lexer, 'class', token.class, 'classTargets') ||
    takeKeyword(lexer, 'style', token.style, 'styleTargets') ||
    openAccStatement(lexer, token.acc_title) ||
    openString(lexer) ||
    openWith(lexer, token.BLOCK_ARROW_START, /<\[/y, 'arrowLabel') ||
    openWith(lexer, token.NODE_DSTART, openingBracket, 'shape') ||
    takeMatch(lexer, token.LINK, link) ||
    openWith(lexer, token.START_LINK, openingLink, 'linkLabel') ||
    takeNumber(lexer, token.SIZE, size, '') ||
    takeMatch(lexer, token.NODE_ID, name)
  );
}

function markdown(lexer: BlockLexer): boolean {
  if (lexer.text.startsWith('`"', lexer.at)) return closeMode(lexer, 2);
  return takeMatch(lexer, token.MD_STR, /[^`"]+/y);
}

function arrowLabel(lexer: BlockLexer): boolean {
  if (openString(lexer)) return true;
  const { text, at } = lexer;
  const bracket = skipSpaces(text, at + 2);
  if (!text.startsWith(']>', at) || text.charAt(bracket) !== '(') return false;
  closeMode(lexer, bracket + 1 - at);
  lexer.enter('arrowDirections');
  return true;
}

function arrowDirections(lexer: BlockLexer): boolean {
  const { text, at } = lexer;
  if (text.charAt(at) === ')') {
    lexer.emit(token.BLOCK_ARROW_END, skipSpaces(text, at + 1), ']>');
    lexer.leave();
    return true;
  }
  const start = skipSpaces(text, text.charAt(at) === ',' ? at + 1 : at);
  lexer.at = start;
  return takeMatch(lexer, token.DIR, /(?:right|left|x|y|up|down)\s*/y);
}

function linkLabel(lexer: BlockLexer): boolean {
  const { text, at } = lexer;
  if (text.charAt(at) === '"') {
    if (text.charAt(at + 1) !== '`') lexer.emit(token.LINK_LABEL, at, '"');
    return openString(lexer);
  }
  return closeWith(lexer, token.LINK, closingLink);
}

function classDefName(lexer: BlockLexer): boolean {
  const isTaken =
    takeMatch(lexer, token.DEFAULT_CLASSDEF_ID, /DEFAULT\s+/y) ||
    takeMatch(lexer, token.CLASSDEF_ID, /[\w\p{L}]+\s+/uy);
  if (isTaken) goOnIn(lexer, 'classDefValue');
  return isTaken;
}

/** The blocks that get a style or a class: any names, up to the next blank or comma. */
function targets(kind: number, next: BlockMode): Rules {
  return (lexer) => {
    const isTaken = takeMatch(lexer, kind, names);
    if (isTaken) goOnIn(lexer, next);
    return isTaken;
  };
}

function goOnIn(lexer: BlockLexer, mode: BlockMode): void {
  lexer.leave();
  lexer.enter(mode);
}
