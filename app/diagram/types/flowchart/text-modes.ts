import type { FlowLexer } from './flow-lexer';
import { token } from './tokens';

/** Signs that end a node's text, longer ones before those that they begin with. */
const closers: readonly (readonly [sign: string, kind: number])[] = [
  ['])', token.STADIUMEND],
  [']]', token.SUBROUTINEEND],
  [']', token.SQE],
  [')]', token.CYLINDEREND],
  [')))', token.DOUBLECIRCLEEND],
  [')', token.PE],
  ['|', token.PIPE],
  ['}', token.DIAMOND_STOP],
];

const ellipseClosers = ['-)', '/)', '))'].map((sign) => [sign, token['-)']] as const);

const trapezoidClosers = [
  ['/]', token.INVTRAPEND] as const,
  ...['\\]', ']]', ')]', '(]', '?]', '=]'].map((sign) => [sign, token.TRAPEND] as const),
];

const nodeTextPiece = /[^"()[\]{|}]+/y;
const trapezoidPiece = /[\\/]|[^()/[\\\]{}]+/y;

export function nodeText(lexer: FlowLexer): boolean {
  return (
    closeText(lexer, closers) ||
    lexer.openString() ||
    lexer.openText() ||
    takeText(lexer, nodeTextPiece)
  );
}

export function trapezoidText(lexer: FlowLexer): boolean {
  return (
    closeText(lexer, trapezoidClosers) ||
    lexer.openString() ||
    (lexer.char !== '|' && lexer.openText()) ||
    takeText(lexer, trapezoidPiece)
  );
}
