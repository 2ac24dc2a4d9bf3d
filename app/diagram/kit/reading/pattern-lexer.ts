import { lexAccStatement } from './acc-statements';
import { HandLexer } from './hand-lexer';
import { takeMatch } from './lexer-modes';
import { skipBlanksAndComments } from './lexer-routines';
import type { TokenArrays } from './token-arrays';

/** A kind of token, and the sticky pattern that takes it. */
export type TokenPattern = readonly [kind: number, pattern: RegExp];

/**
 * Cuts a text without modes into tokens: the first pattern that matches gives the next one. Blanks, comments and, with
 * kinds from `accBase` on, accessibility statements are read here. `ends` stand behind the last token.
 */
export function lexByPatterns(
  text: string,
  patterns: readonly TokenPattern[],
  accBase: number,
  ends: readonly number[],
): TokenArrays {
  const lexer = new HandLexer(text, 'main');
  for (;;) {
    lexer.at = skipBlanksAndComments(text, lexer.at);
    if (lexer.atEnd) break;
    const end = lexAccStatement(text, lexer.at, lexer.tokens, accBase);
    if (end > lexer.at) lexer.at = end;
    else if (!patterns.some(([kind, pattern]) => takeMatch(lexer, kind, pattern))) lexer.at++;
  }
  for (const kind of ends) lexer.emit(kind);
  return lexer.tokens;
}
