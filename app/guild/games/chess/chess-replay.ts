import { Chess, type Move } from 'chess.js';

import type { ChessGame, ChessResult, ChessSide } from '../game-records';

/** Plays a move such as "e2e4" or "e7e8q". Null when it isn't legal. The last letter only counts for a promotion. */
export function playMove(board: Chess, uci: string): Move | null {
  try {
    return board.move({
      from: uci.slice(0, 2),
      to: uci.slice(2, 4),
      promotion: uci.slice(4) || undefined,
    });
  } catch {
    return null;
  }
}

/** The board after the game's moves, up to the first one that can't be played. */
export function replayChess({ moves }: Pick<ChessGame, 'moves'>): Chess {
  const board = new Chess();
  moves.every(({ uci }) => playMove(board, uci));
  return board;
}

/** How the game ended with the move that `mover` just made, or null. */
export function chessOutcome(board: Chess, mover: ChessSide): ChessResult | null {
  if (board.isCheckmate()) return { winner: mover, how: 'checkmate' };
  const how = drawOf(board);
  return how === null ? null : { winner: null, how };
}

function drawOf(board: Chess): string | null {
  if (board.isStalemate()) return 'stalemate';
  if (board.isThreefoldRepetition()) return 'repetition';
  if (board.isInsufficientMaterial()) return 'insufficient';
  if (board.isDrawByFiftyMoves()) return 'fifty';
  return board.isDraw() ? 'draw' : null;
}
