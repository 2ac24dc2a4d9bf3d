import { HandLexer } from '../../kit/reading/hand-lexer';
import { lexByModes, passMatch, takeMatch } from '../../kit/reading/lexer-modes';
import { lineEndAt } from '../../kit/reading/lexer-routines';
import type { TokenArrays } from '../../kit/reading/token-arrays';
import { token } from './tokens';

class VennLexer extends HandLexer<'main'> {
  /** Indented texts belong to the set or union above them. */
  isBelowSet = false;
}

/** Cuts a venn diagram into tokens: up to "$end", or to "INVALID" where none fits. */
export const lexVenn = (text: string): TokenArrays =>
  lexByModes(new VennLexer(text, 'main'), { main: takeNext }, new Map([['main', token.EOF]]), {
    end: token.$end,
    invalid: token.INVALID,
  });

const keyword = (word: string) => new RegExp(`${word}(?![\\w-])`, 'iy');
const colour = (name: string) =>
  new RegExp(`${name}\\([\\t ]*[\\d.]+(?:[\\t ]*,[\\t ]*[\\d.]+){2,3}[\\t ]*\\)`, 'iy');

const indentedText = /[\t ]+text(?![\w-])/iy;

const patterns: readonly (readonly [kind: number, pattern: RegExp])[] = [
  [token.NEWLINE, /\n+/y],
  [token.TITLE, /title[^\S\n][^#\n;]+/iy],
  [token.VENN, keyword('venn-beta')],
  [token.SET, keyword('set')],
  [token.UNION, keyword('union')],
  [token.TEXT, keyword('text')],
  [token.STYLE, keyword('style')],
  [token.RGBCOLOR, colour('rgb')],
  [token.RGBACOLOR, colour('rgba')],
  [token.IDENTIFIER, /[a-z_][\w-]*/iy],
  [token.BRACKET_LABEL, /\[(?:"[^"]*"|[^"\]]+)\]/y],
  [token.NUMERIC, /[+-]?(?:\d+(?:\.\d+)?|\.\d+)/y],
  [token.HEXCOLOR, /#[\da-f]{3,8}/iy],
  [token.STRING, /"[^"]*"/y],
  [token.COMMA, /,/y],
  [token.COLON, /:/y],
];

function takeNext(lexer: VennLexer): boolean {
  const { text, at } = lexer;
  if (text.startsWith('%%', at)) {
    lexer.at = lineEndAt(text, at);
    return true;
  }
  if (at > 0 && text.charAt(at - 1) === '\n') {
    // A title without a text says nothing.
    if (passMatch(lexer, /[\t ]*title\n+/iy)) return true;
    if (lexer.isBelowSet && takeMatch(lexer, token.INDENT_TEXT, indentedText)) return true;
    lexer.isBelowSet = false;
  }
  if (passMatch(lexer, /[\t ]+/y)) return true;
  const found = patterns.find(([kind, pattern]) => takeMatch(lexer, kind, pattern));
  if (!found) return false;
  const [kind] = found;
  if (kind === token.SET || kind === token.UNION) lexer.isBelowSet = true;
  // What follows a title on its line says nothing.
  if (kind === token.TITLE) lexer.at = lineEndAt(text, lexer.at);
  return true;
}
