import { isSpaceCode } from '../../engine/character-tests';
import {
  accRules,
  lastAccTokens,
  openAccStatement,
  type AccMode,
} from '../../kit/reading/acc-statements';
import { DirectionLines } from '../../kit/reading/direction-lines';
import { HandLexer } from '../../kit/reading/hand-lexer';
import {
  lexByModes,
  passMatch,
  takeMatch,
  valueUpTo,
  type LexerRules,
} from '../../kit/reading/lexer-modes';
import { findOrEnd, lineEndAt, matchEnd, skipSpaces } from '../../kit/reading/lexer-routines';
import type { TokenArrays } from '../../kit/reading/token-arrays';
import { isUnicodeLetter } from '../../kit/reading/unicode-letters';
import { token } from './tokens';

type ErMode = 'main' | 'attributes' | 'backquote' | 'styles' | AccMode;

class ErLexer extends HandLexer<ErMode> {
  readonly directions: DirectionLines;
  private generic = { start: 0, tilde: -1, end: -1 };

  constructor(text: string) {
    super(text, 'main');
    this.directions = new DirectionLines(text, ['TB', 'BT', 'RL', 'LR'], true);
  }

  /** Where a type such as "Map~string, int~" ends that begins here; -1 for none. */
  genericEnd(): number {
    if (this.generic.tilde < this.at) this.generic = nextGeneric(this.text, this.at);
    return this.generic.start <= this.at ? this.generic.end : -1;
  }
}

/** Up to the last "~" of the line, but not into a comment, and on to the next blank. */
const genericPart = /~[^\n"]*~[^\s"]*/y;

/** The next "~" with the beginning of its word and the end of the generic type that it belongs to, if any. */
function nextGeneric(text: string, at: number) {
  const tilde = findOrEnd(text, '~', at);
  let start = tilde;
  while (start > at && !isSpaceCode(text.charCodeAt(start - 1))) start--;
  return { start, tilde, end: matchEnd(genericPart, text, tilde) };
}

type Rules = LexerRules<ErLexer>;
type Pattern = readonly [kind: number, pattern: RegExp, mode?: ErMode];

const rules: Readonly<Record<ErMode, Rules>> = {
  main,
  attributes,
  backquote: valueUpTo('`', token.ATTRIBUTE_WORD),
  styles,
  ...accRules(token.acc_title),
};

/** What stands for a text that ended too early. */
const lastTokens = new Map<ErMode, number>([
  ['main', token.EOF],
  ...lastAccTokens(token.acc_title),
]);

/** Cuts an entity-relationship diagram into tokens: up to "$end", or to "INVALID" where none fits. */
export const lexErDiagram = (text: string): TokenArrays =>
  lexByModes(new ErLexer(text), rules, lastTokens, { end: token.$end, invalid: token.INVALID });

const lineBreaks = /\n+/y;
const blanks = /[^\S\n]+/y;
const mainBlanks = /[ \t\r]+/y;
const anything = /[^]/y;
const comment = /"[^"]*"/y;

/** The first that matches counts: words and longer signs stand before what they begin with. */
const mainPatterns: readonly Pattern[] = [
  [token.NEWLINE, lineBreaks],
  [token.ENTITY_NAME, /"[^"%\\\r\n\v\b]+"/y],
  [token.WORD, /"[^"]*"/y],
  [token.BLOCK_START, /\{/y, 'attributes'],
  [token.BRKT, /#/y],
  [token.COMMA, /,/y],
  [token.STYLE_SEPARATOR, /:::/y],
  [token.COLON, /:/y],
  [token.SQS, /\[/y],
  [token.SQE, /\]/y],
  [token.ER_DIAGRAM, /erdiagram(?!\w)/iy],
  [token.END, /end(?!\w)\s*/iy],
  [token.STYLE, /style(?!\w)/iy, 'styles'],
  [token.SUBGRAPH, /subgraph(?!\w)/iy],
  [token.CLASSDEF, /classdef(?!\w)/iy, 'styles'],
  [token.CLASS, /class(?!\w)/iy],
  [token.ZERO_OR_ONE, /(?:one or zero|zero or one)(?!\w)|o\||\|o(?!\w)/iy],
  [token.ONE_OR_MORE, /one or (?:more|many)(?!\w)|many\(1\)|1\+|\}\||\|\{/iy],
  [token.ZERO_OR_MORE, /many\(0\)|(?:zero or more|zero or many|many)(?!\w)|0\+|o\{|\}o(?!\w)/iy],
  [token.DECIMAL_NUM, /\d+\.\d+/y],
  [token.ONLY_ONE, /(?:only )?one(?!\w)|\|\||1(?=\s+["'\w]|[-.]{2})/iy],
  [token.MD_PARENT, /u(?=[-.|])/iy],
  [token.NON_IDENTIFYING, /optionally to(?!\w)|\.[-.]|-\./iy],
  [token.IDENTIFYING, /to(?!\w)|--/iy],
  [token.ENTITY_ONE, /1(?!\w)/y],
  [token.NUM, /\d+/y],
  [token.UNICODE_TEXT, /[\w\-*.\u0080-\uffff]+/y],
  [token.CHAR, anything],
];

const attributePatterns: readonly Pattern[] = [
  [token.ATTRIBUTE_KEY, /[pfu]k(?!\w)/iy],
  [token.ATTRIBUTE_WORD, /[A-Za-z_*\u00b5\u00c0-\uffff][\w\-*.[\](),\u00b5\u00c0-\uffff]*/y],
  [token.CHAR, anything],
];

const stylePatterns: readonly Pattern[] = [
  [token.COLON, /:/y],
  [token.COMMA, /,/y],
  [token.BRKT, /#/y],
  [token.SEMI, /;/y],
  [token.STYLE_TEXT, /[\w\-*\u0080-\uffff]+/y],
];

function takeFirst(lexer: ErLexer, patterns: readonly Pattern[]): boolean {
  const found = patterns.find(([kind, pattern]) => takeMatch(lexer, kind, pattern));
  const mode = found?.[2];
  if (mode) lexer.enter(mode);
  return found !== undefined;
}

function main(lexer: ErLexer): boolean {
  if (openAccStatement(lexer, token.acc_title, true)) return true;
  const line = lexer.directions.from(lexer.at);
  if (line) {
    lexer.emit(token.direction_tb + line.direction, line.end);
    return true;
  }
  return passMatch(lexer, mainBlanks) || takeOneBeforeName(lexer) || takeFirst(lexer, mainPatterns);
}

/** "1 주문": the number is a cardinality before any name, not only before one that begins with an ASCII letter. */
function takeOneBeforeName(lexer: ErLexer): boolean {
  const { text, at } = lexer;
  if (text.charAt(at) !== '1') return false;
  const next = skipSpaces(text, at + 1);
  if (next === at + 1 || next > lineEndAt(text, at)) return false;
  if (!isUnicodeLetter(text.charCodeAt(next))) return false;
  lexer.emit(token.ONLY_ONE, at + 1);
  return true;
}

function attributes(lexer: ErLexer): boolean {
  const { text, at } = lexer;
  if (isSpaceCode(text.charCodeAt(at))) {
    lexer.at = skipSpaces(text, at);
    return true;
  }
  if (text.charAt(at) === '}') {
    lexer.emit(token.BLOCK_STOP, at + 1);
    lexer.leave();
    return true;
  }
  if (text.charAt(at) === '`') {
    lexer.at++;
    lexer.enter('backquote');
    return true;
  }
  if (takeMatch(lexer, token.COMMENT, comment)) return true;
  const genericEnd = lexer.genericEnd();
  if (genericEnd >= 0) lexer.emit(token.ATTRIBUTE_WORD, genericEnd);
  return genericEnd >= 0 || takeFirst(lexer, attributePatterns);
}

function styles(lexer: ErLexer): boolean {
  if (takeMatch(lexer, token.NEWLINE, lineBreaks)) {
    lexer.leave();
    return true;
  }
  return passMatch(lexer, blanks) || takeFirst(lexer, stylePatterns);
}
