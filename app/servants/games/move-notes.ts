import type { PieceSymbol } from 'chess.js';

import type { ChessColour, ChessMove } from '~/guild/games/game-records';

/** What chess men are worth, and their Korean names: as they stand, as an object, and as what a pawn becomes. */
export const pieces: Readonly<
  Record<
    PieceSymbol,
    { readonly value: number; readonly name: string; readonly taken: string; readonly made: string }
  >
> = {
  p: { value: 1, name: '폰', taken: '폰을', made: '폰으로' },
  n: { value: 3, name: '나이트', taken: '나이트를', made: '나이트로' },
  b: { value: 3, name: '비숍', taken: '비숍을', made: '비숍으로' },
  r: { value: 5, name: '룩', taken: '룩을', made: '룩으로' },
  q: { value: 9, name: '퀸', taken: '퀸을', made: '퀸으로' },
  k: { value: 0, name: '킹', taken: '킹을', made: '킹으로' },
};

const promoted = new Map([
  ['N', pieces.n],
  ['B', pieces.b],
  ['R', pieces.r],
  ['Q', pieces.q],
]);

const drawWords = new Map([
  ['stalemate', '둘 수가 없음'],
  ['repetition', '같은 국면 세 번'],
  ['insufficient', '이길 말이 모자람'],
  ['fifty', '50수 규칙'],
]);

interface ShownMove extends Pick<ChessMove, 'san' | 'by'> {
  readonly captured?: PieceSymbol | undefined;
  /** What the game ended with, if this was its last move. */
  readonly end?: string | undefined;
}

/** What a move was, in words. */
export function describeChessMove(
  { san, by, captured, end = '' }: ShownMove,
  opponentName: string,
): { readonly who: string; readonly notes: readonly string[] } {
  const isUsers = by === 'user';
  const made = promoted.get(san.split('=')[1]?.charAt(0) ?? '')?.made;
  const notes = [
    captured && `${isUsers ? '상대' : '내'} ${pieces[captured].taken} 잡음`,
    san.includes('#') ? '외통수' : san.includes('+') && '체크',
    san.startsWith('O-O-O') ? '퀸 쪽 캐슬링' : san.startsWith('O-O') && '킹 쪽 캐슬링',
    made && `${made} 승진`,
    drawWords.get(end),
  ];
  return { who: isUsers ? '나' : opponentName, notes: notes.flatMap((note) => note || []) };
}

interface PlayedMove {
  readonly color: ChessColour;
  readonly captured?: PieceSymbol | undefined;
  readonly promotion?: PieceSymbol | undefined;
}

export interface SideBalance {
  /** What this side took, the least worth first. */
  readonly taken: readonly PieceSymbol[];
  /** How much more its men are worth than the other side's, when both began alike. */
  readonly lead: number;
}

export function materialBalance(
  moves: readonly PlayedMove[],
): Readonly<Record<ChessColour, SideBalance>> {
  const own = (colour: ChessColour) => moves.filter(({ color }) => color === colour);
  const takenBy = (colour: ChessColour) =>
    own(colour)
      .flatMap(({ captured }) => captured ?? [])
      .toSorted((one, other) => pieces[one].value - pieces[other].value);
  const gain = (colour: ChessColour) =>
    own(colour).reduce(
      (sum, { captured, promotion }) =>
        sum +
        (captured ? pieces[captured].value : 0) +
        (promotion ? pieces[promotion].value - pieces.p.value : 0),
      0,
    );
  const lead = gain('w') - gain('b');
  return {
    w: { taken: takenBy('w'), lead },
    b: { taken: takenBy('b'), lead: -lead },
  };
}
