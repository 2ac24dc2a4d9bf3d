import {
  accRules,
  lastAccTokens,
  openAccStatement,
  type AccMode,
} from '../../kit/reading/acc-statements';
import { HandLexer } from '../../kit/reading/hand-lexer';
import {
  lexByModes,
  passMatch,
  signRule,
  takeMatch,
  valueUpTo,
  type LexerRules,
} from '../../kit/reading/lexer-modes';
import { lineEndAt } from '../../kit/reading/lexer-routines';
import type { TokenArrays } from '../../kit/reading/token-arrays';
import { token } from './tokens';

type ChartMode = 'main' | 'axis' | 'axisList' | 'data' | 'dataList';
type Mode = ChartMode | 'string' | AccMode;
type Lexer = HandLexer<Mode>;

const rules: Readonly<Record<Mode, LexerRules<Lexer>>> = {
  main: chartMode,
  axis: chartMode,
  axisList: chartMode,
  data: chartMode,
  dataList: chartMode,
  string: valueUpTo('"', token.STR),
  ...accRules(token.acc_title),
};

/** What stands for a statement that the end of the text cut off. */
const lastTokens = new Map<Mode, number>([
  ['main', token.EOF],
  ['axis', token.EOF],
  ['axisList', token.EOF],
  ['data', token.EOF],
  ['dataList', token.EOF],
  ['string', token.STR],
  ...lastAccTokens(token.acc_title),
]);

/** Cuts an XY chart into tokens: up to "$end", or to "INVALID" where none fits. */
export const lexXyChart = (text: string): TokenArrays =>
  lexByModes(new HandLexer<Mode>(text, 'main'), rules, lastTokens, {
    end: token.$end,
    invalid: token.INVALID,
  });

/** Words that mean something wherever they stand, and the mode that reads what follows them. */
const keywords: readonly (readonly [kind: number, pattern: RegExp, mode?: Mode])[] = [
  [token.title, /title\b/iy],
  [token.XYCHART, /xychart(?:-beta)?\b/iy],
  [token.X_AXIS, /x-axis\b/iy, 'axis'],
  [token.Y_AXIS, /y-axis\b/iy, 'axis'],
  [token.CHART_ORIENTATION, /vertical|horizontal/iy],
  [token.LINE, /line\b/iy, 'data'],
  [token.BAR, /bar\b/iy, 'data'],
];

const number = /[+-]?(?:\d+(?:\.\d+)?|\.\d+)/y;

const takeSign = signRule(token);

function chartMode(lexer: Lexer): boolean {
  const { text, at, mode } = lexer;
  if (text.startsWith('%%', at)) {
    lexer.at = lineEndAt(text, at);
    return true;
  }
  return (
    takeLineBreak(lexer) ||
    openAccStatement(lexer, token.acc_title, true) ||
    takeKeyword(lexer) ||
    takeBracket(lexer) ||
    (mode === 'axis' && takeMatch(lexer, token.ARROW_DELIMITER, /-->/y)) ||
    ((mode === 'axis' || mode === 'dataList') &&
      takeMatch(lexer, token.NUMBER_WITH_DECIMAL, number)) ||
    openString(lexer) ||
    takeMatch(lexer, token.ALPHA, /[a-z]+/iy) ||
    takeMatch(lexer, token.NUM, /\d+/y) ||
    passMatch(lexer, /[^\S\n]+/y) ||
    takeSign(lexer)
  );
}

/** An axis and the data of a plot end with their line. */
function takeLineBreak(lexer: Lexer): boolean {
  const endsStatement = lexer.mode === 'axis' || lexer.mode === 'data';
  if (!takeMatch(lexer, token.NEWLINE, endsStatement ? /\n/y : /\n+/y)) return false;
  if (endsStatement) lexer.leave();
  return true;
}

function takeKeyword(lexer: Lexer): boolean {
  for (const [kind, pattern, mode] of keywords) {
    if (!takeMatch(lexer, kind, pattern)) continue;
    if (mode) lexer.enter(mode);
    return true;
  }
  return false;
}

function takeBracket(lexer: Lexer): boolean {
  const { mode } = lexer;
  if (takeMatch(lexer, token.SQUARE_BRACES_START, /\[/y)) {
    if (mode === 'axis') lexer.enter('axisList');
    if (mode === 'data') lexer.enter('dataList');
    return true;
  }
  if (!takeMatch(lexer, token.SQUARE_BRACES_END, /\]/y)) return false;
  if (mode === 'axisList' || mode === 'dataList') lexer.leave();
  return true;
}

function openString(lexer: Lexer): boolean {
  if (lexer.text.charAt(lexer.at) !== '"') return false;
  lexer.at++;
  lexer.enter('string');
  return true;
}
