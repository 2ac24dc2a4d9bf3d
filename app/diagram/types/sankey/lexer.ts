import { HandLexer } from '../../kit/reading/hand-lexer';
import { lexByModes, takeMatch, type LexerRules } from '../../kit/reading/lexer-modes';
import type { TokenArrays } from '../../kit/reading/token-arrays';
import { token } from './tokens';

type Mode = 'header' | 'rows' | 'quoted';
type Lexer = HandLexer<Mode>;

const rules: Readonly<Record<Mode, LexerRules<Lexer>>> = {
  header(lexer) {
    if (!takeMatch(lexer, token.SANKEY, /sankey(?:-beta)?(?!\w)/iy)) return takeField(lexer);
    lexer.mode = 'rows';
    return true;
  },
  rows: takeField,
  quoted(lexer) {
    if (!takeMatch(lexer, token.DQUOTE, /"(?!")/y)) {
      return takeMatch(lexer, token.ESCAPED_TEXT, quotedText);
    }
    lexer.leave();
    return true;
  },
};

/** What stands for a field that the end of the text cut off. */
const lastTokens = new Map<Mode, number>([
  ['header', token.EOF],
  ['rows', token.EOF],
  ['quoted', token.ESCAPED_TEXT],
]);

/** Cuts the prepared text of a sankey diagram into tokens: up to "$end", or to "STUCK" where none fits. */
export const lexSankey = (text: string): TokenArrays =>
  lexByModes(new HandLexer<Mode>(text, 'header'), rules, lastTokens, {
    end: token.$end,
    invalid: token.STUCK,
  });

/** All but quotes, commas and control characters. */
const letters = ' !#-+\\--~\\u{a0}-\\u{d7ff}\\u{e000}-\\u{fffd}\\u{10000}-\\u{10ffff}';
const plainText = new RegExp(`[${letters}]+`, 'uy');
const quotedText = new RegExp(`(?:[${letters},\\n]|"")+`, 'uy');

function takeField(lexer: Lexer): boolean {
  if (takeMatch(lexer, token.DQUOTE, /"/y)) {
    lexer.enter('quoted');
    return true;
  }
  return (
    takeMatch(lexer, token.NEWLINE, /\n/y) ||
    takeMatch(lexer, token.COMMA, /,/y) ||
    takeMatch(lexer, token.NON_ESCAPED_TEXT, plainText)
  );
}
