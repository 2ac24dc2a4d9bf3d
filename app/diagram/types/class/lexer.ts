import { isWordCode } from '../../engine/character-tests';
import {
  accRules,
  lastAccTokens,
  openAccStatement,
  type AccMode,
} from '../../kit/reading/acc-statements';
import {
  callbackRules,
  lastCallbackTokens,
  type CallbackMode,
} from '../../kit/reading/callback-modes';
import { DirectionLines } from '../../kit/reading/direction-lines';
import { HandLexer } from '../../kit/reading/hand-lexer';
import {
  closeMode,
  lexByModes,
  passMatch,
  takeMatch,
  valueUpTo,
  type LexerRules,
} from '../../kit/reading/lexer-modes';
import { lineEndAt, standsAt } from '../../kit/reading/lexer-routines';
import type { TokenArrays } from '../../kit/reading/token-arrays';
import { isUnicodeLetter } from '../../kit/reading/unicode-letters';
import { token } from './tokens';

/** The head of a class or namespace reaches to the end of its line, or of its body. */
type ClassMode =
  | 'main'
  | 'string'
  | 'backquote'
  | 'generic'
  | 'classHead'
  | 'classBody'
  | 'namespaceHead'
  | 'namespaceBody'
  | AccMode
  | CallbackMode;

class ClassLexer extends HandLexer<ClassMode> {
  readonly directions: DirectionLines;

  constructor(text: string) {
    super(text, 'main');
    this.directions = new DirectionLines(text, ['TB', 'BT', 'RL', 'LR']);
  }
}

type Rules = LexerRules<ClassLexer>;
type Word = readonly [word: string, kind: number, mode?: ClassMode];

const rules: Readonly<Record<ClassMode, Rules>> = {
  main,
  string: valueUpTo('"', token.STR),
  backquote: valueUpTo('`', token.BQUOTE_STR),
  generic: valueUpTo('~', token.GENERICTYPE),
  classHead,
  classBody,
  namespaceHead,
  namespaceBody,
  ...accRules(token.acc_title),
  ...callbackRules(token.CALLBACK_NAME),
};

/** What stands for a text that ended too early. */
const lastTokens = new Map<ClassMode, number>([
  ['main', token.EOF],
  ['string', token.STR],
  ['backquote', token.EOF],
  ['generic', token.GENERICTYPE],
  ['classHead', token.EOF],
  ['classBody', token.EOF_IN_STRUCT],
  ['namespaceHead', token.EOF],
  ['namespaceBody', token.EOF_IN_STRUCT],
  ...lastAccTokens(token.acc_title),
  ...lastCallbackTokens(token.CALLBACK_NAME),
]);

/** Cuts a class diagram into tokens: up to "$end", or to "INVALID" where none fits. */
export const lexClassDiagram = (text: string): TokenArrays =>
  lexByModes(new ClassLexer(text), rules, lastTokens, { end: token.$end, invalid: token.INVALID });

const lineBreaks = /\s*\n/y;
const blanks = /\s+/y;
const callWord = /call\s+/y;
const wordPattern = /\w+/y;
const label = /:[^:\n;]+/y;
const member = /[^{}\n]+/y;

const mainWords: readonly Word[] = [
  ['classDiagram-v2', token.CLASS_DIAGRAM],
  ['classDiagram', token.CLASS_DIAGRAM],
  ['classDef', token.CLASSDEF],
  ['class', token.CLASS, 'classHead'],
  ['style', token.STYLE],
  ['namespace', token.NAMESPACE, 'namespaceHead'],
];

const sharedWords: readonly Word[] = [
  ['cssClass', token.CSSCLASS],
  ['callback', token.CALLBACK],
  ['click', token.CLICK],
  ['link', token.LINK],
  ['note for', token.NOTE_FOR],
  ['note', token.NOTE],
  ['href', token.HREF],
];

const linkTargets = ['_self', '_blank', '_parent', '_top'].map((word): Word => [
  word,
  token.LINK_TARGET,
]);

const annotationSigns = signs(['<<', token.ANNOTATION_START], ['>>', token.ANNOTATION_END]);

/** Longer signs stand before those that they begin with. */
const relationSigns = signs(
  ['<|', token.EXTENSION],
  ['|>', token.EXTENSION],
  ['<', token.DEPENDENCY],
  ['>', token.DEPENDENCY],
  ['*', token.COMPOSITION],
  ['()', token.LOLLIPOP],
  ['--', token.LINE],
  ['-', token.MINUS],
  ['..', token.DOTTED_LINE],
  ['.', token.DOT],
);

const otherSigns = signs(
  [':::', token.STYLE_SEPARATOR],
  ['+', token.PLUS],
  ['%', token.PCT],
  ['=', token.EQUALS],
  ['[', token.SQS],
  [']', token.SQE],
  ...Array.from("!#$&',?\\/", (sign) => [sign, token.PUNCTUATION] as const),
);

const mainSigns = signs(['[*]', token.EDGE_STATE], [',', token.COMMA], ['#', token.BRKT]);
const loneColon = signs([':', token.COLON]);
const edgeState = signs(['[*]', token.EDGE_STATE]);
const innerBrace = signs(['{', token.OPEN_IN_STRUCT]);

function signs(...list: readonly (readonly [sign: string, kind: number])[]): Rules {
  return (lexer) => {
    const found = list.find(([sign]) => lexer.text.startsWith(sign, lexer.at));
    if (found) lexer.emit(found[1], lexer.at + found[0].length);
    return found !== undefined;
  };
}

function takeWord(lexer: ClassLexer, words: readonly Word[]): boolean {
  const found = words.find(([word]) => standsAt(lexer.text, lexer.at, word));
  if (!found) return false;
  const [word, kind, mode] = found;
  lexer.emit(kind, lexer.at + word.length);
  if (mode) lexer.enter(mode);
  return true;
}

/** Takes a sign and enters or leaves a mode with it. */
function takeBrace(lexer: ClassLexer, sign: string, kind: number, mode?: ClassMode): boolean {
  if (lexer.text.charAt(lexer.at) !== sign) return false;
  lexer.emit(kind, lexer.at + 1);
  if (mode) lexer.enter(mode);
  else lexer.leave();
  return true;
}

/** A comment at the end of a line leaves the line break. */
function skipComment(lexer: ClassLexer): boolean {
  if (!lexer.text.startsWith('%%', lexer.at)) return false;
  lexer.at = lineEndAt(lexer.text, lexer.at);
  return true;
}

const openings: ReadonlyMap<string, ClassMode> = new Map([
  ['"', 'string'],
  ['~', 'generic'],
  ['`', 'backquote'],
]);

function openQuote(lexer: ClassLexer): boolean {
  const mode = openings.get(lexer.text.charAt(lexer.at));
  if (!mode) return false;
  lexer.at++;
  lexer.enter(mode);
  return true;
}

/** What may stand anywhere but in bodies of classes and in quotes. */
const takeCommon: Rules = (lexer) =>
  takeWord(lexer, sharedWords) ||
  annotationSigns(lexer) ||
  openQuote(lexer) ||
  takeWord(lexer, linkTargets) ||
  takeAggregation(lexer) ||
  relationSigns(lexer) ||
  takeMatch(lexer, token.LABEL, label) ||
  otherSigns(lexer) ||
  takeMatch(lexer, token.ALPHA, wordPattern) ||
  takeLetter(lexer);

function takeAggregation(lexer: ClassLexer): boolean {
  const { text, at } = lexer;
  if (text.charAt(at) !== 'o' || isWordCode(text.charCodeAt(at + 1))) return false;
  lexer.emit(token.AGGREGATION, at + 1);
  return true;
}

function takeLetter(lexer: ClassLexer): boolean {
  if (!isUnicodeLetter(lexer.text.charCodeAt(lexer.at))) return false;
  lexer.emit(token.UNICODE_TEXT, lexer.at + 1);
  return true;
}

function main(lexer: ClassLexer): boolean {
  const line = lexer.directions.from(lexer.at);
  if (line) {
    lexer.emit(token.direction_tb + line.direction, line.end);
    return true;
  }
  if (passMatch(lexer, callWord)) {
    lexer.enter('callbackName');
    return true;
  }
  return (
    takeMatch(lexer, token.NEWLINE, lineBreaks) ||
    passMatch(lexer, blanks) ||
    skipComment(lexer) ||
    openAccStatement(lexer, token.acc_title) ||
    takeWord(lexer, mainWords) ||
    mainSigns(lexer) ||
    takeCommon(lexer) ||
    loneColon(lexer)
  );
}

function classHead(lexer: ClassLexer): boolean {
  if (takeMatch(lexer, token.NEWLINE, lineBreaks)) {
    lexer.leave();
    return true;
  }
  if (takeBrace(lexer, '}', token.STRUCT_STOP)) {
    // It closes the namespace around the class.
    lexer.leave();
    return true;
  }
  return (
    passMatch(lexer, blanks) ||
    skipComment(lexer) ||
    takeBrace(lexer, '{', token.STRUCT_START, 'classBody') ||
    takeCommon(lexer)
  );
}

function classBody(lexer: ClassLexer): boolean {
  const char = lexer.text.charAt(lexer.at);
  if (char === '"') return openQuote(lexer);
  if (char === '\n') {
    lexer.at++;
    return true;
  }
  return (
    takeBrace(lexer, '}', token.STRUCT_STOP) ||
    edgeState(lexer) ||
    innerBrace(lexer) ||
    takeMatch(lexer, token.MEMBER, member)
  );
}

function namespaceHead(lexer: ClassLexer): boolean {
  if (takeMatch(lexer, token.NEWLINE, lineBreaks)) {
    lexer.leave();
    return true;
  }
  // The mode around reads it.
  if (lexer.text.charAt(lexer.at) === '}') return closeMode(lexer, 0);
  return (
    passMatch(lexer, blanks) ||
    skipComment(lexer) ||
    takeBrace(lexer, '{', token.STRUCT_START, 'namespaceBody') ||
    takeWord(lexer, [['namespace', token.NAMESPACE, 'namespaceHead']]) ||
    takeCommon(lexer)
  );
}

const bodyWords: readonly Word[] = [
  ['namespace', token.NAMESPACE, 'namespaceHead'],
  ['class', token.CLASS, 'classHead'],
];

function namespaceBody(lexer: ClassLexer): boolean {
  return (
    takeMatch(lexer, token.NEWLINE, lineBreaks) ||
    passMatch(lexer, blanks) ||
    skipComment(lexer) ||
    takeBrace(lexer, '}', token.STRUCT_STOP) ||
    takeWord(lexer, bodyWords) ||
    edgeState(lexer) ||
    takeCommon(lexer)
  );
}
