import type { Chess } from 'chess.js';

import { pickEngineMove } from './chess-engine';
import { randomMoveChance } from './chess-judge';

/** What a servant of this strength plays, such as "e2e4"; null where no move is legal. */
export async function servantMove(board: Chess, strength: number): Promise<string | null> {
  const moves = board.moves({ verbose: true });
  const random = moves[Math.floor(Math.random() * moves.length)];
  if (!random) return null;
  return Math.random() < randomMoveChance(strength)
    ? random.lan
    : pickEngineMove(board.fen(), strength);
}
