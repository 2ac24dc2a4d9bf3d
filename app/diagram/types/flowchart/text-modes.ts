import { isSpaceCode } from '../../engine/character-tests';
import { findOrEnd } from '../../kit/lexer-routines';
import type { LinkText } from './dialect';
import { commentPattern, type FlowLexer, type Sign } from './flow-lexer';
import { token } from './tokens';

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
  closeText(lexer, nodeTextClosers) ||
  lexer.openString() ||
  lexer.openText() ||
  lexer.takeBareLink() ||
  takeCommentedText(lexer, nodeTextPiece);

export const trapezoidText = (lexer: FlowLexer): boolean =>
  closeText(lexer, trapezoidClosers) ||
  lexer.openString() ||
  lexer.openText() ||
  lexer.takeBareLink() ||
  takeCommentedText(lexer, trapezoidPiece);

export const ellipseText = (lexer: FlowLexer): boolean =>
  closeText(lexer, ellipseClosers) ||
  lexer.openString() ||
  lexer.openText() ||
  lexer.takeBareLink() ||
  lexer.take(token.TEXT, ellipsePiece);

function closeText(lexer: FlowLexer, closers: readonly Sign[]): boolean {
  if (!lexer.takeSign(closers)) return false;
  lexer.leave();
  return true;
}

/** Takes text; where the language has comments, a "%" in it is the beginning of one. */
function takeCommentedText(lexer: FlowLexer, piece: RegExp): boolean {
  if (lexer.dialect.comment === undefined) return lexer.take(token.TEXT, piece);
  const comment = lexer.endOf(commentPattern);
  if (comment >= 0) {
    lexer.at = comment;
    return true;
  }
  const end = Math.min(lexer.endOf(piece), findOrEnd(lexer.text, '%', lexer.at));
  if (end <= lexer.at) return false;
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
