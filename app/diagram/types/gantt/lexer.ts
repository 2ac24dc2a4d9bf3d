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
import { HandLexer } from '../../kit/reading/hand-lexer';
import {
  lexByModes,
  passMatch,
  takeMatch,
  valueUpTo,
  type LexerRules,
} from '../../kit/reading/lexer-modes';
import { lineEndAt, skipSpaces } from '../../kit/reading/lexer-routines';
import type { TokenArrays } from '../../kit/reading/token-arrays';
import { token } from './tokens';

type Mode = 'main' | 'href' | 'clickIds' | CallbackMode | AccMode;
type Lexer = HandLexer<Mode>;

const rules: Readonly<Record<Mode, LexerRules<Lexer>>> = {
  main: mainMode,
  href: valueUpTo('"', token.href),
  clickIds(lexer) {
    const spaces = /\s|$/g;
    spaces.lastIndex = lexer.at;
    lexer.emit(token.click, spaces.exec(lexer.text)?.index);
    lexer.leave();
    return true;
  },
  ...callbackRules(token.callbackname),
  ...accRules(token.acc_title),
};

/** What stands for a statement that the end of the text cut off. */
const lastTokens = new Map<Mode, number>([
  ['main', token.EOF],
  ['href', token.href],
  ['clickIds', token.click],
  ...lastCallbackTokens(token.callbackname),
  ...lastAccTokens(token.acc_title),
]);

/** Cuts a gantt chart into tokens: up to "$end", or to "INVALID" where none fits. */
export const lexGantt = (text: string): TokenArrays =>
  lexByModes(new HandLexer<Mode>(text, 'main'), rules, lastTokens, {
    end: token.$end,
    invalid: token.INVALID,
  });

/** Words that open a value, which a mode of its own reads. */
const openers: readonly (readonly [RegExp, Mode])[] = [
  [/href\s+"/iy, 'href'],
  [/call\s+/iy, 'callbackName'],
  [/click\s+/iy, 'clickIds'],
];

/** A keyword with the rest of its line up to a sign that ends it. */
const setting = (word: string, ends = '#;') =>
  new RegExp(`${word}(?:[^\\S\\n]|$)[^${ends}\\n]*`, 'imy');
const flag = (word: string) => new RegExp(`${word}\\b`, 'iy');

const statements: readonly (readonly [kind: number, pattern: RegExp])[] = [
  [token.gantt, flag('gantt')],
  [token.dateFormat, setting('dateFormat')],
  [token.inclusiveEndDates, flag('inclusiveEndDates')],
  [token.topAxis, flag('topAxis')],
  [token.axisFormat, setting('axisFormat')],
  [token.tickInterval, setting('tickInterval')],
  [token.includes, setting('includes')],
  [token.excludes, setting('excludes')],
  [token.todayMarker, setting('todayMarker', ';')],
  [token.weekday_monday, flag('weekday\\s+monday')],
  [token.weekday_tuesday, flag('weekday\\s+tuesday')],
  [token.weekday_wednesday, flag('weekday\\s+wednesday')],
  [token.weekday_thursday, flag('weekday\\s+thursday')],
  [token.weekday_friday, flag('weekday\\s+friday')],
  [token.weekday_saturday, flag('weekday\\s+saturday')],
  [token.weekday_sunday, flag('weekday\\s+sunday')],
  [token.weekend_friday, flag('weekend\\s+friday')],
  [token.weekend_saturday, flag('weekend\\s+saturday')],
  [token.title, setting('title', '')],
  [token.accDescription, setting('accDescription')],
  [token.section, setting('section', '')],
  [token.date, /\d{4}-\d\d-\d\d\b/y],
  [token.taskTxt, /[^:\n]+/y],
  [token.taskData, /:[^#;\n]+/y],
  [token[':'], /:/y],
];

function mainMode(lexer: Lexer): boolean {
  const { text, at } = lexer;
  if (text.startsWith('%%{', at)) {
    lexer.emit(token.open_directive, at + 3);
    return false;
  }
  if (text.charAt(at) === '%') lexer.at = lineEndAt(text, at);
  else if (text.charAt(at) === '\n') takeMatch(lexer, token.NL, /\n+/y);
  else if (skipSpaces(text, at) > at) lexer.at = skipSpaces(text, at);
  else
    return (
      openAccStatement(lexer, token.acc_title, true) || openValue(lexer) || takeStatement(lexer)
    );
  return true;
}

function openValue(lexer: Lexer): boolean {
  for (const [pattern, mode] of openers) {
    if (!passMatch(lexer, pattern)) continue;
    lexer.enter(mode);
    return true;
  }
  return false;
}

const takeStatement = (lexer: Lexer) =>
  statements.some(([kind, pattern]) => takeMatch(lexer, kind, pattern));
