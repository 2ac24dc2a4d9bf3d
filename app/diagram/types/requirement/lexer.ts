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
  passMatch,
  takeMatch,
  valueUpTo,
  type LexerRules,
} from '../../kit/reading/lexer-modes';
import { matchEnd } from '../../kit/reading/lexer-routines';
import type { TokenArrays } from '../../kit/reading/token-arrays';
import { token } from './tokens';

type RequirementMode = 'main' | 'string' | 'styles' | AccMode;

class RequirementLexer extends HandLexer<RequirementMode> {
  readonly directions: DirectionLines;

  constructor(text: string) {
    super(text, 'main');
    this.directions = new DirectionLines(text, ['TB', 'BT', 'RL', 'LR'], true);
  }
}

type Rules = LexerRules<RequirementLexer>;
type Pattern = readonly [kind: number, pattern: RegExp];

const rules: Readonly<Record<RequirementMode, Rules>> = {
  main,
  string: valueUpTo('"', token.qString),
  styles,
  ...accRules(token.acc_title),
};

/** What stands for a text that ended too early. */
const lastTokens = new Map<RequirementMode, number>([
  ['main', token.EOF],
  ['string', token.qString],
  ...lastAccTokens(token.acc_title),
]);

/** Cuts a requirement diagram into tokens: up to "$end", or to "INVALID" where none fits. */
export const lexRequirementDiagram = (text: string): TokenArrays =>
  lexByModes(new RequirementLexer(text), rules, lastTokens, {
    end: token.$end,
    invalid: token.INVALID,
  });

/** In lower case: any letter case will do. */
const keywords: ReadonlyMap<string, number> = new Map([
  ['requirementdiagram', token.RD],
  ['id', token.ID],
  ['text', token.TEXT],
  ['risk', token.RISK],
  ['verifymethod', token.VERIFYMTHD],
  ['requirement', token.REQUIREMENT],
  ['functionalrequirement', token.FUNCTIONAL_REQUIREMENT],
  ['interfacerequirement', token.INTERFACE_REQUIREMENT],
  ['performancerequirement', token.PERFORMANCE_REQUIREMENT],
  ['physicalrequirement', token.PHYSICAL_REQUIREMENT],
  ['designconstraint', token.DESIGN_CONSTRAINT],
  ['low', token.LOW_RISK],
  ['medium', token.MED_RISK],
  ['high', token.HIGH_RISK],
  ['analysis', token.VERIFY_ANALYSIS],
  ['demonstration', token.VERIFY_DEMONSTRATION],
  ['inspection', token.VERIFY_INSPECTION],
  ['test', token.VERIFY_TEST],
  ['element', token.ELEMENT],
  ['contains', token.CONTAINS],
  ['copies', token.COPIES],
  ['derives', token.DERIVES],
  ['satisfies', token.SATISFIES],
  ['verifies', token.VERIFIES],
  ['refines', token.REFINES],
  ['traces', token.TRACES],
  ['type', token.TYPE],
  ['docref', token.DOCREF],
  ['style', token.STYLE],
  ['classdef', token.CLASSDEF],
  ['class', token.CLASS],
]);

const stylingWords = new Set<number>([token.STYLE, token.CLASSDEF, token.CLASS]);

const title = /title\s[^#\n;]+/iy;
const blanksOrComment = /[^\S\n]+|[#%][^\n]*/y;
const word = /\w+/y;
/** A name or value without quotes goes on behind its first word. */
const restOfText = /[^:,\r\n{<>\-=]*/y;

const mainSigns: readonly Pattern[] = [
  [token.NEWLINE, /\n+/y],
  [token.STRUCT_START, /\{/y],
  [token.STRUCT_STOP, /\}/y],
  [token.STYLE_SEPARATOR, /:::/y],
  [token.COLONSEP, /:/y],
  [token.END_ARROW_L, /<-/y],
  [token.END_ARROW_R, /->/y],
  [token.LINE, /-/y],
  [token.COMMA, /,/y],
];

const styleSigns: readonly Pattern[] = [
  [token.ALPHA, word],
  [token.COLON, /:/y],
  [token.SEMICOLON, /;/y],
  [token.PERCENT, /%/y],
  [token.MINUS, /-/y],
  [token.BRKT, /#/y],
  [token.COMMA, /,/y],
];

const takeFirst = (lexer: RequirementLexer, patterns: readonly Pattern[]) =>
  patterns.some(([kind, pattern]) => takeMatch(lexer, kind, pattern));

function main(lexer: RequirementLexer): boolean {
  if (takeMatch(lexer, token.title, title)) return true;
  if (openAccStatement(lexer, token.acc_title, true)) return true;
  const line = lexer.directions.from(lexer.at);
  if (line) {
    lexer.emit(token.direction_tb + line.direction, line.end);
    return true;
  }
  if (passMatch(lexer, blanksOrComment)) return true;
  return takeWord(lexer) || takeFirst(lexer, mainSigns) || openString(lexer);
}

/** Takes a keyword, or a name or value that begins with another word. */
function takeWord(lexer: RequirementLexer): boolean {
  const { text, at } = lexer;
  const wordEnd = matchEnd(word, text, at);
  if (wordEnd < 0) return false;
  const keyword = keywords.get(text.slice(at, wordEnd).toLowerCase());
  if (keyword === undefined) {
    const end = matchEnd(restOfText, text, wordEnd);
    lexer.emit(token.unqString, end, text.slice(at, end).trim());
  } else {
    lexer.emit(keyword, wordEnd);
    if (stylingWords.has(keyword)) lexer.enter('styles');
  }
  return true;
}

function openString(lexer: RequirementLexer): boolean {
  if (lexer.text.charAt(lexer.at) !== '"') return false;
  lexer.at++;
  lexer.enter('string');
  return true;
}

function styles(lexer: RequirementLexer): boolean {
  const char = lexer.text.charAt(lexer.at);
  if (char === '\n') return closeMode(lexer, 1);
  if (char === ' ') {
    lexer.at++;
    return true;
  }
  return takeFirst(lexer, styleSigns) || openString(lexer);
}
