import { lexByPatterns, type TokenPattern } from '../../kit/reading/pattern-lexer';
import type { TokenArrays } from '../../kit/reading/token-arrays';
import { token } from './tokens';

/** The first that matches wins. */
const patterns: readonly TokenPattern[] = [
  [token.NEWLINE, /\n+/y],
  [token.timeline_lr, /timeline[^\S\n]+lr\b/iy],
  [token.timeline_td, /timeline[^\S\n]+td\b/iy],
  [token.timeline, /timeline\b/iy],
  [token.title, /title(?:[^\S\n].*|$)/imy],
  [token.section, /section\s[^:\n]+/iy],
  [token.period, /[^:#\n]+/y],
  // A colon without a blank behind it belongs to the text: "10:30".
  [token.event, /:\s(?:[^:\n]|:(?!\s))+/y],
  [token.INVALID, /[^]/y],
];

export const lexTimeline = (text: string): TokenArrays =>
  lexByPatterns(text, patterns, token.acc_title, [token.EOF, token.$end]);
