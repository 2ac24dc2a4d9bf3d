import type { HandLexer } from './hand-lexer';
import { findOrEnd, lineEndAt, matchEnd } from './lexer-routines';
import type { TokenArrays } from './token-arrays';

/** The rules of one mode: takes what stands at the lexer's place; false where none of them fits. */
export type LexerRules<Lexer> = (lexer: Lexer) => boolean;

/**
 * Cuts the whole text into tokens. Where no rule fits, `invalid` ends the list; else `end` does, after the token that
 * `last` gives for the mode in which the text ended.
 */
export function lexByModes<Mode extends string, Lexer extends HandLexer<Mode>>(
  lexer: Lexer & HandLexer<Mode>,
  rules: Readonly<Record<Mode, LexerRules<Lexer>>>,
  last: ReadonlyMap<Mode, number>,
  { end, invalid }: { readonly end: number; readonly invalid: number },
): TokenArrays {
  while (!lexer.atEnd) {
    if (rules[lexer.mode](lexer)) continue;
    lexer.emit(invalid);
    return lexer.tokens;
  }
  const lastKind = last.get(lexer.mode);
  if (lastKind !== undefined) lexer.emit(lastKind);
  lexer.emit(end);
  return lexer.tokens;
}

/** What the ready-made rules need of a lexer, whatever its modes. */
export type AnyLexer = Pick<HandLexer<string>, 'text' | 'at' | 'leave'> & {
  emit(kind: number, end?: number): void;
};

/** Takes what the sticky pattern matches here as a token. */
export function takeMatch(lexer: AnyLexer, kind: number, pattern: RegExp): boolean {
  const end = matchEnd(pattern, lexer.text, lexer.at);
  if (end < 0) return false;
  lexer.emit(kind, end);
  return true;
}

/** Passes what the sticky pattern matches here without a token. */
export function passMatch(lexer: AnyLexer, pattern: RegExp): boolean {
  const end = matchEnd(pattern, lexer.text, lexer.at);
  if (end < 0) return false;
  lexer.at = end;
  return true;
}

/** Passes the sign that ends a mode without a token. */
export function closeMode(lexer: AnyLexer, length: number): true {
  lexer.at += length;
  lexer.leave();
  return true;
}

/** A mode for a value that ends with its line. */
export const lineValue =
  (kind: number): LexerRules<AnyLexer> =>
  (lexer) => {
    lexer.emit(kind, lineEndAt(lexer.text, lexer.at));
    lexer.leave();
    return true;
  };

/** A mode for a value that ends at a sign. */
export const valueUpTo =
  (sign: string, kind: number): LexerRules<AnyLexer> =>
  (lexer) => {
    if (lexer.text.startsWith(sign, lexer.at)) return closeMode(lexer, sign.length);
    lexer.emit(kind, findOrEnd(lexer.text, sign, lexer.at));
    return true;
  };

const textSigns = {
  ':': 'COLON',
  '+': 'PLUS',
  ',': 'COMMA',
  '=': 'EQUALS',
  '*': 'MULT',
  '#': 'BRKT',
  _: 'UNDERSCORE',
  '.': 'DOT',
  '&': 'AMP',
  '-': 'MINUS',
  ';': 'SEMI',
} as const;

/** The rule for the signs that charts allow in texts without quotes; each is a token of its own. */
export function signRule(
  token: Readonly<Record<(typeof textSigns)[keyof typeof textSigns], number>>,
): LexerRules<AnyLexer> {
  const kinds = new Map(Object.entries(textSigns).map(([sign, name]) => [sign, token[name]]));
  return (lexer) => {
    const kind = kinds.get(lexer.text.charAt(lexer.at));
    if (kind === undefined) return false;
    lexer.emit(kind, lexer.at + 1);
    return true;
  };
}
