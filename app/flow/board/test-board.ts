import { makeBand } from '../playing/band';
import { makeBoard, type Board } from './board';

/** For tests: a board on which nothing sounds. */
export const silentBoard = (): Board =>
  makeBoard(
    makeBand({
      openSound: () => {
        throw new Error('Nothing here sounds.');
      },
      isRunning: () => false,
      lookahead: () => 0.12,
      random: () => 0.4321,
      now: () => 0,
    }),
  );
