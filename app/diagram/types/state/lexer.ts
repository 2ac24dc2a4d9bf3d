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
  closeMode,
  lexByModes,
  lineValue,
  passMatch,
  takeMatch,
  valueUpTo,
  type LexerRules,
} from '../../kit/reading/lexer-modes';
import {
  findOrEnd,
  lineEndAt,
  matchEnd,
  matchesWordAt,
  skipSpaces,
  wordStandsAt,
} from '../../kit/reading/lexer-routines';
import type { TokenArrays } from '../../kit/reading/token-arrays';
import { strayToken, token } from './tokens';

type StateMode =
  | 'main'
  | 'composite'
  | 'declaration'
  | 'description'
  | 'alias'
  | 'scale'
  | 'classDefName'
  | 'classDefValue'
  | 'classTargets'
  | 'className'
  | 'styleTargets'
  | 'styleValue'
  | 'notePosition'
  | 'noteTarget'
  | 'noteText'
  | 'floatingNote'
  | 'floatingAlias'
  | AccMode;

class StateLexer extends HandLexer<StateMode> {
  /** Why the text can't be read, when that is known better than "unrecognized". */
  error: string | undefined;
  readonly directions: DirectionLines;
  private readonly markers: readonly RegExpExecArray[];
  private marker = 0;
  private brace = -1;

  constructor(text: string) {
    super(text, 'main');
    this.directions = new DirectionLines(text, ['TB', 'BT', 'RL', 'LR'], true);
    this.markers = Array.from(text.matchAll(pseudoStates));
  }

  /** The next "<<fork>>" or the like on this line. */
  markerOnLine():
    | { readonly kind: number; readonly start: number; readonly end: number }
    | undefined {
    while ((this.markers[this.marker]?.index ?? Infinity) < this.at) this.marker++;
    const marker = this.markers[this.marker];
    if (!marker || marker.index > lineEndAt(this.text, this.at)) return undefined;
    const [text, angled, squared = ''] = marker;
    const kind = pseudoKinds.get((angled ?? squared).toLowerCase()) ?? token.FORK;
    return { kind, start: marker.index, end: marker.index + text.length };
  }

  /** The next "{" from here on. */
  nextBrace(): number {
    if (this.brace < this.at) this.brace = findOrEnd(this.text, '{', this.at);
    return this.brace;
  }
}

type Rules = LexerRules<StateLexer>;

const pseudoStates = /<<(fork|join|choice)>>|\[\[(fork|join|choice)\]\]/gi;
const pseudoKinds: ReadonlyMap<string, number> = new Map([
  ['fork', token.FORK],
  ['join', token.JOIN],
  ['choice', token.CHOICE],
]);

const rules: Readonly<Record<StateMode, Rules>> = {
  main,
  composite,
  declaration,
  description: valueUpTo('"', token.STATE_DESCR),
  alias: idUpTo(/[^\n{]+/y),
  scale,
  classDefName,
  classDefValue: lineValue(token.CLASSDEF_STYLEOPTS),
  classTargets: targets(token.CLASSENTITY_IDS, 'className'),
  className: lineValue(token.STYLECLASS),
  styleTargets: targets(token.STYLE_IDS, 'styleValue'),
  styleValue: lineValue(token.STYLEDEF_STYLEOPTS),
  notePosition,
  noteTarget,
  noteText,
  floatingNote,
  floatingAlias: idUpTo(/[^\n]+/y),
  ...accRules(token.acc_title),
};

/** What stands for a text that ended too early. */
const lastTokens = new Map<StateMode, number>([
  ['main', token.NL],
  ['description', token.STATE_DESCR],
  ['alias', token.ID],
  ['classDefValue', token.CLASSDEF_STYLEOPTS],
  ['className', token.STYLECLASS],
  ['styleValue', token.STYLEDEF_STYLEOPTS],
  ['floatingNote', token.NOTE_TEXT],
  ['floatingAlias', token.ID],
  ...lastAccTokens(token.acc_title),
]);

interface LexedStates extends TokenArrays {
  /** Stands for the message about an "INVALID" token. */
  readonly error: string | undefined;
}

/** Cuts a state diagram into tokens: up to "$end", or to "INVALID" where none fits. */
export function lexStateDiagram(text: string): LexedStates {
  const lexer = new StateLexer(text);
  const ends = { end: token.$end, invalid: token.INVALID };
  return { ...lexByModes(lexer, rules, lastTokens, ends), error: lexer.error };
}

const lineBreaks = /\n+/y;
const blanks = /[^\S\n]+/y;
/** A name ends before a comment, and before a semicolon that ends its line. */
const id = /(?:(?!%%|;\s)[^:{\s-])+/y;
/** Up to a semicolon, or to a colon that nothing follows. */
const description = /:(?:[^:;\n]|:(?![:;\n]|$))+/y;
const lineEnd = /;(?=\s)/y;
const comment = /(?:#|%%(?!\{))[^\n]*/y;
const header = /statediagram(?:-v2)?\s+/iy;
const wordAndBlanks = /[^\s,]+\s+/y;
const names = /[^\s,]+(?:,\s*[^\s,]+)*\s+/y;
const severalWords = /[\w\p{L}]+\s+[\w\p{L}]/uy;
const blockEnd = /^[^\S\n]*end note(?!\w)/gim;

const endOf = ({ text, at }: StateLexer, pattern: RegExp): number => matchEnd(pattern, text, at);

/** Whether the word stands here before a blank; words are written in any letter case. */
const startsWith = ({ text, at }: StateLexer, word: string) =>
  matchesWordAt(text, at, word) && isSpaceCode(text.charCodeAt(at + word.length));

/** Takes a keyword with the blanks after it, and enters the mode that reads the rest. */
function takeKeyword(lexer: StateLexer, word: string, kind: number, mode: StateMode): boolean {
  if (!startsWith(lexer, word)) return false;
  lexer.emit(kind, skipSpaces(lexer.text, lexer.at + word.length));
  lexer.enter(mode);
  return true;
}

function takeSign(lexer: StateLexer, sign: string, kind: number): boolean {
  if (!lexer.text.startsWith(sign, lexer.at)) return false;
  lexer.emit(kind, lexer.at + sign.length);
  return true;
}

function takeWord(lexer: StateLexer, word: string, kind: number): boolean {
  if (!wordStandsAt(lexer.text, lexer.at, word)) return false;
  lexer.emit(kind, lexer.at + word.length);
  return true;
}

function takeDirection(lexer: StateLexer): boolean {
  const line = lexer.directions.from(lexer.at);
  if (line) lexer.emit(token.direction_tb + line.direction, line.end);
  return line !== undefined;
}

function openBody(lexer: StateLexer): boolean {
  if (!takeSign(lexer, '{', token.STRUCT_START)) return false;
  lexer.enter('composite');
  return true;
}

function openDeclaration(lexer: StateLexer): boolean {
  if (!startsWith(lexer, 'state')) return false;
  lexer.at += 'state'.length;
  passMatch(lexer, blanks);
  lexer.enter('declaration');
  return true;
}

const takeStyling: Rules = (lexer) =>
  takeKeyword(lexer, 'style', token.style, 'styleTargets') ||
  takeKeyword(lexer, 'classdef', token.classDef, 'classDefName') ||
  takeKeyword(lexer, 'class', token.class, 'classTargets');

/** What statements are made of, inside composite states and outside. */
function takeCommon(lexer: StateLexer): boolean {
  const { text, at } = lexer;
  const descriptionEnd = endOf(lexer, description);
  if (descriptionEnd >= 0) {
    lexer.emit(token.DESCR, descriptionEnd, text.slice(at, descriptionEnd));
    return true;
  }
  return (
    takeKeyword(lexer, 'note', token.note, 'notePosition') ||
    takeSign(lexer, '[*]', token.EDGE_STATE) ||
    takeMatch(lexer, token.ID, id) ||
    takeSign(lexer, ':::', token.STYLE_SEPARATOR) ||
    takeSign(lexer, '-->', token['-->']) ||
    passMatch(lexer, lineEnd)
  );
}

function main(lexer: StateLexer): boolean {
  return (
    takeWord(lexer, 'click', token.CLICK) ||
    takeWord(lexer, 'href', token.HREF) ||
    takeString(lexer) ||
    takeWord(lexer, 'default', token.DEFAULT) ||
    takeDirection(lexer) ||
    takeMatch(lexer, token.NL, lineBreaks) ||
    passMatch(lexer, blanks) ||
    passMatch(lexer, comment) ||
    takeKeyword(lexer, 'scale', token.scale, 'scale') ||
    takeStyling(lexer) ||
    openDeclaration(lexer) ||
    takeMatch(lexer, token.SD, header) ||
    openAccStatement(lexer, token.acc_title, true) ||
    openBody(lexer) ||
    takeSign(lexer, '}', token.STRUCT_STOP) ||
    takeWord(lexer, 'hide empty description', token.HIDE_EMPTY) ||
    takeCommon(lexer) ||
    takeStray(lexer)
  );
}

function takeString(lexer: StateLexer): boolean {
  const { text, at } = lexer;
  const end = text.charAt(at) === '"' ? text.indexOf('"', at + 1) : -1;
  if (end >= 0) lexer.emit(token.STRING, end + 1);
  return end >= 0;
}

function takeStray(lexer: StateLexer): true {
  lexer.emit(strayToken, lexer.at + 1);
  return true;
}

function composite(lexer: StateLexer): boolean {
  if (
    passMatch(lexer, blanks) ||
    passMatch(lexer, lineBreaks) ||
    passMatch(lexer, comment) ||
    takeStyling(lexer) ||
    openDeclaration(lexer) ||
    takeDirection(lexer)
  ) {
    return true;
  }
  if (takeSign(lexer, '}', token.STRUCT_STOP)) {
    lexer.leave();
    return true;
  }
  return takeCommon(lexer) || takeSign(lexer, '--', token.CONCURRENT);
}

/** What follows the word "state". */
function declaration(lexer: StateLexer): boolean {
  if (passMatch(lexer, blanks) || passMatch(lexer, comment)) return true;
  const { text, at } = lexer;
  const marker = lexer.markerOnLine();
  if (marker) {
    lexer.emit(marker.kind, marker.start, text.slice(at, marker.start).trim());
    return closeMode(lexer, marker.end - marker.start);
  }
  const char = text.charAt(at);
  if (char === '"') {
    lexer.at++;
    lexer.enter('description');
    return true;
  }
  if (char === '\n') {
    // The alias of a quoted description may stand on the next line.
    const next = skipSpaces(text, at);
    const hasAlias = matchesWordAt(text, next, 'as') && isSpaceCode(text.charCodeAt(next + 2));
    if (!hasAlias || lexer.tokens.types.at(-1) !== token.STATE_DESCR) return closeMode(lexer, 1);
    lexer.at = next;
  }
  if (takeKeyword(lexer, 'as', token.AS, 'alias')) return true;
  if (takeSign(lexer, '{', token.STRUCT_START)) {
    lexer.leave();
    lexer.enter('composite');
    return true;
  }
  if (endOf(lexer, severalWords) >= 0 && lexer.nextBrace() < lineEndAt(text, at)) {
    const found = text.slice(at, lexer.nextBrace() + 1).trim();
    lexer.error = `Error: State name must be a single word. Found: "${found}"`;
    return false;
  }
  return takeMatch(lexer, token.COMPOSIT_STATE, compositeName);
}

const compositeName = /[^\s{]+/y;

/** A name that may hold blanks. */
function idUpTo(pattern: RegExp): Rules {
  return (lexer) => {
    const end = endOf(lexer, pattern);
    const commentStart = findOrEnd(lexer.text, '%%', lexer.at);
    if (end >= 0) lexer.emit(token.ID, Math.min(end, commentStart));
    lexer.leave();
    return true;
  };
}

const digits = /\d+/y;
const widthWord = /\s+width(?!\w)/iy;

function scale(lexer: StateLexer): boolean {
  if (takeMatch(lexer, token.WIDTH, digits)) return true;
  if (!passMatch(lexer, widthWord)) return false;
  lexer.leave();
  return true;
}

function classDefName(lexer: StateLexer): boolean {
  const kind = startsWith(lexer, 'default') ? token.DEFAULT_CLASSDEF_ID : token.CLASSDEF_ID;
  if (!takeMatch(lexer, kind, wordAndBlanks)) return false;
  lexer.leave();
  lexer.enter('classDefValue');
  return true;
}

/** The states that get a style or a class: any names, up to the next blank or comma. */
function targets(kind: number, next: StateMode): Rules {
  return (lexer) => {
    if (!takeMatch(lexer, kind, names)) return false;
    lexer.leave();
    lexer.enter(next);
    return true;
  };
}

function notePosition(lexer: StateLexer): boolean {
  if (lexer.text.charAt(lexer.at) === '"') {
    closeMode(lexer, 1);
    lexer.enter('floatingNote');
    return true;
  }
  const isTaken =
    takeWord(lexer, 'left of', token.left_of) || takeWord(lexer, 'right of', token.right_of);
  if (!isTaken) return false;
  lexer.leave();
  lexer.enter('noteTarget');
  return true;
}

const noteState = /\s*[^:\s-]+/y;

function noteTarget(lexer: StateLexer): boolean {
  if (!takeMatch(lexer, token.ID, noteState)) return false;
  lexer.leave();
  lexer.enter('noteText');
  return true;
}

/** One line behind a colon, or a block of lines up to "end note". */
function noteText(lexer: StateLexer): boolean {
  const { text } = lexer;
  const start = skipSpaces(text, lexer.at);
  if (text.charAt(start) === ':') {
    lexer.at = start;
    const end = endOf(lexer, description);
    if (end >= 0) {
      lexer.emit(token.NOTE_TEXT, end, text.slice(start + 1, end).trim());
      lexer.leave();
      return true;
    }
  }
  blockEnd.lastIndex = lexer.at;
  const end = blockEnd.exec(text);
  if (!end) return false;
  lexer.emit(token.NOTE_TEXT, end.index, text.slice(lexer.at, end.index).trim());
  return closeMode(lexer, end[0].length);
}

/** A note of its own: "text" as name. */
function floatingNote(lexer: StateLexer): boolean {
  const { text } = lexer;
  const next = skipSpaces(text, lexer.at);
  if (text.charAt(next) === '"') {
    lexer.at = next + 1;
    return true;
  }
  if (matchesWordAt(text, next, 'as') && isSpaceCode(text.charCodeAt(next + 2))) {
    lexer.at = next;
    lexer.emit(token.AS, skipSpaces(text, next + 2));
    lexer.leave();
    lexer.enter('floatingAlias');
    return true;
  }
  lexer.emit(token.NOTE_TEXT, findOrEnd(text, '"', lexer.at));
  return true;
}
