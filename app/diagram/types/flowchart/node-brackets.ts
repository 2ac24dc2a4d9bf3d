import { token } from './tokens';

/** The brackets before a node's text, and what may close them: the shape follows from both. */
interface NodeBrackets {
  readonly open: readonly number[];
  readonly ends: readonly { readonly close: readonly number[]; readonly shape: string }[];
}

const pair = (open: number, close: number, shape: string): NodeBrackets => ({
  open: [open],
  ends: [{ close: [close], shape }],
});

const doubled = (open: number, close: number, shape: string): NodeBrackets => ({
  open: [open, open],
  ends: [{ close: [close, close], shape }],
});

/** Brackets that begin with others stand before them. */
export const nodeBrackets: readonly NodeBrackets[] = [
  doubled(token.PS, token.PE, 'circle'),
  pair(token.PS, token.PE, 'round'),
  pair(token.SQS, token.SQE, 'square'),
  pair(token.DOUBLECIRCLESTART, token.DOUBLECIRCLEEND, 'doublecircle'),
  pair(token['(-'], token['-)'], 'ellipse'),
  pair(token.STADIUMSTART, token.STADIUMEND, 'stadium'),
  pair(token.SUBROUTINESTART, token.SUBROUTINEEND, 'subroutine'),
  pair(token.CYLINDERSTART, token.CYLINDEREND, 'cylinder'),
  doubled(token.DIAMOND_START, token.DIAMOND_STOP, 'hexagon'),
  pair(token.DIAMOND_START, token.DIAMOND_STOP, 'diamond'),
  pair(token.TAGEND, token.SQE, 'odd'),
  {
    open: [token.TRAPSTART],
    ends: [
      { close: [token.INVTRAPEND], shape: 'lean_right' },
      { close: [token.TRAPEND], shape: 'trapezoid' },
    ],
  },
  {
    open: [token.INVTRAPSTART],
    ends: [
      { close: [token.TRAPEND], shape: 'lean_left' },
      { close: [token.INVTRAPEND], shape: 'inv_trapezoid' },
    ],
  },
];
