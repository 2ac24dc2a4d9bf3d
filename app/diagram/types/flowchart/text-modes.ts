import { isSpaceCode } from '../../engine/character-tests';
import { findOrEnd } from '../../kit/reading/lexer-routines';
import type { LinkText } from './dialect';
import { commentPattern, type FlowLexer, type Sign } from './flow-lexer';
import { token } from './tokens';

// The modes in which the lexer reads the texts of nodes and links. All may hold quoted texts, and end with their
// closing signs.

const nodeTextClosers: readonly Sign[] = [
  ['])', token.STADIUMEND],
  [']]', token.SUBROUTINEEND],
  [']', token.SQE],
  [')]', token.CYLINDEREND],
  [')))', token.DOUBLECIRCLEEND],
  [')', token.PE],
  ['|', token.PIPE],
  ['}', token.DIAMOND_STOP],
];

const ellipseClosers = ['-)', '/)', '))'].map((sign): Sign => [sign, token['-)']]);

const trapezoidClosers: readonly Sign[] = [
  ['/]', token.INVTRAPEND],
  ...['\\]', ']]', ')]', '(]', '?]', '=]'].map((sign): Sign => [sign, token.TRAPEND]),
];

const nodeTextPiece = /[^"()[\]{|}]+/y;
const trapezoidPiece = /[\\/]|[^()/[\\\]{}]+/y;
/** Stops where a closing sign or a link may begin; its first character was tried for these already. */
const ellipsePiece = /[^"()[\]{}](?:[^"()[\]{}\-/~\s]|[-/](?!\))|~(?!~~)|\s+(?!~~~|\s))*/y;

export const nodeText = (lexer: FlowLexer): boolean =>
  takeInnerSign(lexer, nodeTextClosers) || takeText(lexer, nodeTextPiece, '%');

export const trapezoidText = (lexer: FlowLexer): boolean =>
  takeInnerSign(lexer, trapezoidClosers) || takeText(lexer, trapezoidPiece, '%');

export const ellipseText = (lexer: FlowLexer): boolean =>
  takeInnerSign(lexer, ellipseClosers) || takeText(lexer, ellipsePiece, '%%');

const takeInnerSign = (lexer: FlowLexer, closers: readonly Sign[]): boolean =>
  closeText(lexer, closers) ||
  lexer.openString() ||
  lexer.openText() ||
  lexer.takeBareLink() ||
  skipComment(lexer);

function closeText(lexer: FlowLexer, closers: readonly Sign[]): boolean {
  if (!lexer.takeSign(closers)) return false;
  lexer.leave();
  return true;
}

function skipComment(lexer: FlowLexer): boolean {
  const end = lexer.dialect.comment === undefined ? -1 : lexer.endOf(commentPattern);
  if (end < 0) return false;
  lexer.at = end;
  return true;
}

/** Takes text, which can't hold the `commentSign` where the language has comments. */
function takeText(lexer: FlowLexer, piece: RegExp, commentSign: string): boolean {
  const { text, at, dialect } = lexer;
  const sign = dialect.comment === undefined ? Infinity : findOrEnd(text, commentSign, at);
  const end = Math.min(lexer.endOf(piece), sign);
  if (end <= at) return false;
  lexer.emit(token.TEXT, end);
  return true;
}

export function linkText(lexer: FlowLexer): boolean {
  const form = lexer.linkText;
  if (!form) return false;
  if (lexer.openString()) return true;
  const end = lexer.endOf(form.closing, lexer.strokeStart().at);
  if (end >= 0) {
    lexer.emit(token.LINK, end);
    lexer.leave();
    return true;
  }
  if (lexer.startsWith(form.stroke) || lexer.char === form.lead) return false;
  lexer.emit(token.EDGE_TEXT, linkTextEnd(lexer, form));
  return true;
}

/** The next quote or stroke; or the head and the whitespace before that stroke, when it closes the link. */
function linkTextEnd(lexer: FlowLexer, { stroke, lead, closing }: LinkText): number {
  const { text, at, dialect } = lexer;
  const next = findOrEnd(text, stroke, at);
  const quote = findOrEnd(text, '"', at);
  if (quote < next) return quote;

  let end = text.charAt(next - 1) === lead ? next - 1 : next;
  if (lexer.endOf(closing, end) < 0) return next;
  if (dialect.linkHeads.includes(text.charAt(end - 1))) end--;
  while (isSpaceCode(text.charCodeAt(end - 1))) end--;
  return end;
}
