import type { HandLexer } from './hand-lexer';
import { closeMode, takeMatch, type AnyLexer, type LexerRules } from './lexer-modes';
import { findOrEnd } from './lexer-routines';

/** The modes in which a lexer reads "@{ … }". */
export type ShapeDataMode = 'shapeData' | 'shapeDataString';

type ShapeDataLexer = AnyLexer & {
  enter(mode: ShapeDataMode): void;
  emit(kind: number, end?: number, text?: string): void;
};

const piece = /[^"^}]+/y;

/** Takes the opening signs as an empty token: all tokens of that kind in a row make up the data. */
export function openShapeData<Mode extends string>(
  lexer: HandLexer<Mode | ShapeDataMode>,
  kind: number,
): boolean {
  if (!lexer.text.startsWith('@{', lexer.at)) return false;
  lexer.emit(kind, lexer.at + 2, '');
  lexer.enter('shapeData');
  return true;
}

/** Quoted data keeps its quotes; its line breaks are drawn. */
export const shapeDataRules = (
  kind: number,
): Readonly<Record<ShapeDataMode, LexerRules<ShapeDataLexer>>> => ({
  shapeData(lexer) {
    const char = lexer.text.charAt(lexer.at);
    if (char === '}') return closeMode(lexer, 1);
    if (char !== '"') return takeMatch(lexer, kind, piece);
    lexer.emit(kind, lexer.at + 1);
    lexer.enter('shapeDataString');
    return true;
  },
  shapeDataString(lexer) {
    const { text, at } = lexer;
    if (text.charAt(at) === '"') {
      lexer.emit(kind, at + 1);
      lexer.leave();
      return true;
    }
    const end = findOrEnd(text, '"', at);
    lexer.emit(kind, end, text.slice(at, end).replace(/\n\s*/g, '<br/>'));
    return true;
  },
});
