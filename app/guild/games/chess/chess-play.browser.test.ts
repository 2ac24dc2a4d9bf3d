import { afterEach, expect, test, vi } from 'vitest';

import { activities } from '../activities';
import type { ChessGame } from '../game-records';
import { evaluatePosition, stopChessEngine } from './chess-engine';
import { closeChess, startChess, userChessMove } from './chess-play';

const room = 'servant:minsu';
const game = (): ChessGame | undefined => {
  const found = activities.get()[room];
  return found?.kind === 'chess' ? found : undefined;
};

/** The engine itself, from the package that the build lays beside the page. */
const RealWorker = Worker;
vi.stubGlobal(
  'Worker',
  class extends RealWorker {
    constructor(address: string) {
      super(address.replace('/vendor/chess-engine/', '/node_modules/stockfish.js/'));
    }
  },
);

afterEach(() => {
  stopChessEngine();
  vi.restoreAllMocks();
});

test('the engine answers the user, and sees what a move was worth', async () => {
  const random = vi.spyOn(Math, 'random').mockReturnValue(0.49);
  startChess(room, { id: 'minsu', name: '민수' });
  random.mockRestore();
  userChessMove(room, 'g2', 'g4');
  await vi.waitFor(() => expect(game()?.moves).toHaveLength(2));
  const [first, answer] = game()?.moves ?? [];
  expect(first?.eval).toBeLessThan(0);
  expect(answer?.by).toBe('servant');
  closeChess(room);

  const mateInOne = 'r1bqkb1r/pppp1ppp/2n2n2/4p2Q/2B1P3/8/PPPP1PPP/RNB1K1NR w KQkq - 4 4';
  expect(await evaluatePosition(mateInOne)).toEqual({ score: 9999, best: 'h5f7' });
});
