import { lexByPatterns, type TokenPattern } from '../../kit/reading/pattern-lexer';
import type { TokenArrays } from '../../kit/reading/token-arrays';
import { token } from './tokens';

/** The first that matches wins. */
const patterns: readonly TokenPattern[] = [
  [token.NEWLINE, /\n+/y],
  [token.journey, /journey\b/iy],
  [token.title, /title(?:[^\S\n][^#;\n]+|$)/imy],
  [token.section, /section\s[^#:;\n]+/iy],
  [token.taskData, /:[^#;\n]+/y],
  [token[':'], /:/y],
  [token.INVALID, /;/y],
  [token.taskName, /[^#:;\n]+/y],
];

export const lexJourney = (text: string): TokenArrays =>
  lexByPatterns(text, patterns, token.acc_title, [token.EOF, token.$end]);
