import { isAsciiLetterCode } from '../../engine/character-tests';
import {
  accRules,
  lastAccTokens,
  openAccStatement,
  type AccMode,
} from '../../kit/reading/acc-statements';
import { HandLexer } from '../../kit/reading/hand-lexer';
import { lexByModes, takeMatch, type LexerRules } from '../../kit/reading/lexer-modes';
import {
  findOrEnd,
  lineEndAt,
  matchEnd,
  skipBlanksAndComments,
} from '../../kit/reading/lexer-routines';
import type { TokenArrays } from '../../kit/reading/token-arrays';
import { arrowTokens, messageLines, token } from './tokens';

type Mode = 'main' | 'actorName' | 'alias' | 'restOfLine' | 'participantData' | AccMode;
type Lexer = HandLexer<Mode>;

const rules: Readonly<Record<Mode, LexerRules<Lexer>>> = {
  main: mainMode,
  actorName: actorNameMode,
  alias: aliasMode,
  restOfLine: restOfLineMode,
  participantData: participantDataMode,
  ...accRules(token.acc_title),
};

/** What stands for a statement that the end of the text cut off. */
const lastTokens = new Map<Mode, number>([
  ['main', token.NEWLINE],
  ['alias', token.NEWLINE],
  ['restOfLine', token.restOfLine],
  ...lastAccTokens(token.acc_title),
]);

/** Cuts a sequence diagram into tokens: up to "$end", or to "INVALID" where none fits. */
export const lexSequence = (text: string): TokenArrays =>
  lexByModes(new HandLexer<Mode>(text, 'main'), rules, lastTokens, {
    end: token.$end,
    invalid: token.INVALID,
  });

/** A word that begins a statement or belongs to one, and the mode that reads what follows it. */
interface Keyword {
  readonly kind: number;
  /** What must follow the word; it belongs to the token. */
  readonly rest?: RegExp;
  readonly mode?: Mode;
}

/** These words are names, too: they count only when another name follows. */
const beforeName = /(?=[ \t]+[^\s/\\+()<>:,;-])/y;

const keywords: ReadonlyMap<string, Keyword> = new Map<string, Keyword>([
  ['sequencediagram', { kind: token.SD }],
  ['participant', { kind: token.participant, mode: 'actorName' }],
  ['actor', { kind: token.participant_actor, mode: 'actorName' }],
  ['create', { kind: token.create }],
  ['destroy', { kind: token.destroy, mode: 'actorName' }],
  ['activate', { kind: token.activate, mode: 'actorName' }],
  ['deactivate', { kind: token.deactivate, mode: 'actorName' }],
  ['box', { kind: token.box, mode: 'restOfLine' }],
  ['loop', { kind: token.loop, mode: 'restOfLine' }],
  ['rect', { kind: token.rect, mode: 'restOfLine' }],
  ['opt', { kind: token.opt, mode: 'restOfLine' }],
  ['alt', { kind: token.alt, mode: 'restOfLine' }],
  ['else', { kind: token.else, mode: 'restOfLine' }],
  ['par', { kind: token.par, mode: 'restOfLine' }],
  ['par_over', { kind: token.par_over, mode: 'restOfLine' }],
  ['and', { kind: token.and, mode: 'restOfLine' }],
  ['critical', { kind: token.critical, mode: 'restOfLine' }],
  ['option', { kind: token.option, mode: 'restOfLine' }],
  ['break', { kind: token.break, mode: 'restOfLine' }],
  ['end', { kind: token.end }],
  ['note', { kind: token.note }],
  ['over', { kind: token.over }],
  ['left', { kind: token.left_of, rest: / of(?!\w)/iy }],
  ['right', { kind: token.right_of, rest: / of(?!\w)/iy }],
  ['autonumber', { kind: token.autonumber }],
  ['off', { kind: token.off }],
  ['link', { kind: token.link, rest: beforeName }],
  ['links', { kind: token.links, rest: beforeName }],
  ['properties', { kind: token.properties, rest: beforeName }],
  ['details', { kind: token.details, rest: beforeName }],
]);

const lineBreaks = /\n+/y;
const number = /(?:\d+|\d*\.\d{1,2})(?=[ \n])/y;
const messageText = /:[^#\n;]*/y;
const otherSigns: ReadonlyMap<string, number> = new Map([
  [',', token[',']],
  [';', token.NEWLINE],
  ['+', token['+']],
  ['-', token['-']],
]);

function mainMode(lexer: Lexer): boolean {
  if (takeMatch(lexer, token.NEWLINE, lineBreaks)) return true;
  const next = skipBlanksAndComments(lexer.text, lexer.at);
  if (next > lexer.at) {
    lexer.at = next;
    return true;
  }
  return (
    takeMatch(lexer, token.NUM, number) ||
    takeWord(lexer) ||
    takeActor(lexer) ||
    takeArrow(lexer) ||
    takeMatch(lexer, token.TXT, messageText) ||
    takeMatch(lexer, token['()'], /\(\)/y) ||
    takeSign(lexer)
  );
}

const wordPattern = /\w+/y;

function takeWord(lexer: Lexer): boolean {
  const { text, at } = lexer;
  if (!isAsciiLetterCode(text.charCodeAt(at))) return false;
  if (openAccStatement(lexer, token.acc_title, true) || takeTitle(lexer)) return true;
  const wordEnd = matchEnd(wordPattern, text, at);
  const keyword = keywords.get(text.slice(at, wordEnd).toLowerCase());
  if (!keyword) return false;
  const end = keyword.rest ? matchEnd(keyword.rest, text, wordEnd) : wordEnd;
  if (end < 0) return false;
  lexer.emit(keyword.kind, end);
  if (keyword.mode) lexer.enter(keyword.mode);
  return true;
}

const emptyTitle = /title:?[ \t]*(?=\n|$)/iy;
const title = /title(?=[^\S\r])[^][^#\n;]+/iy;
const titleWithColon = /title:(?=[^\S\r])[^][^#\n;]+/iy;

function takeTitle(lexer: Lexer): boolean {
  const emptyEnd = matchEnd(emptyTitle, lexer.text, lexer.at);
  if (emptyEnd >= 0) {
    lexer.at = emptyEnd;
    return true;
  }
  return (
    takeMatch(lexer, token.title, title) || takeMatch(lexer, token.legacy_title, titleWithColon)
  );
}

/** A name may hold blanks and single dashes: it ends where an arrow begins. */
const actor =
  /[^-/\\+()<>:\n,;]+(?:(?!-[-xX)\\/]|-\|[\\/]|([\\/])(?:\||\1)-|\(\))-*[^-+<>:\n,;]+)*/y;

function takeActor(lexer: Lexer): boolean {
  const end = matchEnd(actor, lexer.text, lexer.at);
  if (end < 0) return false;
  lexer.emit(token.ACTOR, end, lexer.text.slice(lexer.at, end).trim());
  return true;
}

const arrow = /<<--?>>|--?(?:>>?|[xX)]|\|[\\/]|\\\\|\/\/)|(?:[\\/]\||\\\\|\/\/)--?/y;

function takeArrow(lexer: Lexer): boolean {
  // A dash behind an arrow ends an activation, though a name such as "xray" may follow it.
  if (messageLines.has(lexer.tokens.types.at(-1) ?? 0)) return false;
  const end = matchEnd(arrow, lexer.text, lexer.at);
  if (end < 0) return false;
  const kind = arrowTokens.get(lexer.text.slice(lexer.at, end).toLowerCase());
  if (kind === undefined) return false;
  lexer.emit(kind, end);
  return true;
}

function takeSign(lexer: Lexer): true {
  const sign = lexer.text.charAt(lexer.at);
  lexer.emit(otherSigns.get(sign) ?? token.stray, lexer.at + 1);
  return true;
}

/** In these modes line breaks end what they read, so blanks don't swallow them. */
const blanksOrComment = /[^\S\n]+|#[^\n]*/y;

function skipInLine(lexer: Lexer): boolean {
  const end = matchEnd(blanksOrComment, lexer.text, lexer.at);
  if (end < 0) return false;
  lexer.at = end;
  return true;
}

const nameWord = /[^\s<>:,;@]+/y;
const name = /[^<>:\n,;@]+/y;
const alias = /\s+as(?=\s)/iy;
const dataStart = /\s*@\{/y;

function actorNameMode(lexer: Lexer): boolean {
  const { text, at } = lexer;
  if (skipInLine(lexer)) return true;
  if (text.startsWith('@{', at)) {
    lexer.emit(token.CONFIG_START, at + 2);
    lexer.enter('participantData');
    return true;
  }
  const wordEnd = matchEnd(nameWord, text, at);
  if (wordEnd >= 0) {
    const hasData = matchEnd(dataStart, text, wordEnd) >= 0;
    const hasAlias = !hasData && matchEnd(alias, text, wordEnd) >= 0;
    if (hasData || hasAlias) {
      lexer.emit(token.ACTOR, wordEnd);
      if (hasAlias) lexer.enter('alias');
      return true;
    }
  }
  return takeWholeName(lexer);
}

/** A name that goes on to the end of its line or statement; before any other sign, only up to a "#" in it. */
function takeWholeName(lexer: Lexer): boolean {
  const { text, at } = lexer;
  const end = Math.max(at, matchEnd(name, text, at));
  const whole = text.slice(at, end);
  const isAtEnd = end === text.length || '\n;'.includes(text.charAt(end));
  const length = isAtEnd ? whole.length : whole.lastIndexOf('#');
  if (length > 0) {
    lexer.emit(token.ACTOR, at + length, whole.slice(0, length).trim());
  } else if (text.charAt(at) === '\n') {
    return false;
  } else {
    lexer.emit(token.stray, lineEndAt(text, at));
  }
  lexer.leave();
  return true;
}

const as = /as(?!\w)/iy;

function aliasMode(lexer: Lexer): boolean {
  if (skipInLine(lexer)) return true;
  // Back to where the participant's statement began.
  lexer.leave();
  lexer.leave();
  if (takeMatch(lexer, token.AS, as)) lexer.enter('restOfLine');
  else lexer.emit(token.NEWLINE);
  return true;
}

const rest = /[^#\n;]*/y;

function restOfLineMode(lexer: Lexer): boolean {
  if (skipInLine(lexer)) return true;
  lexer.leave();
  return takeMatch(lexer, token.restOfLine, rest);
}

function participantDataMode(lexer: Lexer): boolean {
  const { text, at } = lexer;
  if (text.charAt(at) !== '}') {
    lexer.emit(token.CONFIG_CONTENT, findOrEnd(text, '}', at));
    return true;
  }
  lexer.emit(token.CONFIG_END, at + 1);
  lexer.leave();
  if (matchEnd(alias, text, at + 1) >= 0) lexer.enter('alias');
  else lexer.leave();
  return true;
}
