import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { evaluatePosition, pickEngineMove, stopChessEngine } from './chess-engine';
import { bestmove, scriptEngine } from './test-scripted-worker';

const white = 'rnbqkbnr/pppppppp/8/8/8/8/PPPPPPPP/RNBQKBNR w KQkq - 0 1';
const black = 'rnbqkbnr/pppppppp/8/8/4P3/8/PPPP1PPP/RNBQKBNR b KQkq - 0 1';

let engine: ReturnType<typeof scriptEngine>;
beforeEach(() => {
  vi.useFakeTimers();
  engine = scriptEngine();
});
afterEach(() => {
  stopChessEngine();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('moves are searched as deep as the servant is strong, positions as well as possible', async () => {
  engine.script = [bestmove('e2e4'), bestmove('d2d4 ponder d7d5'), bestmove('(none)')];
  const answers = [pickEngineMove(white, 5), evaluatePosition(white), pickEngineMove(black, 16.6)];
  expect(await Promise.all(answers)).toEqual(['e2e4', { score: 0, best: 'd2d4' }, null]);
  expect(engine.workers).toEqual([
    [
      'uci',
      'isready',
      'setoption name Skill Level value 5',
      `position fen ${white}`,
      'go depth 4 movetime 300',
      'setoption name Skill Level value 20',
      `position fen ${white}`,
      'go depth 10',
      'setoption name Skill Level value 17',
      `position fen ${black}`,
      'go depth 14 movetime 880',
    ],
  ]);
});

test.each([
  ['cp 31', white, 31],
  ['cp 31', black, -31],
  ['mate 3', white, 9997],
  ['mate 3', black, -9997],
  ['mate -2', white, -9998],
  ['mate 0', black, 10_000],
])('a score of %s for the side to move is White’s', async (told, fen, score) => {
  const lines = [
    'info depth 1 score cp 999',
    `info depth 2 multipv 1 score ${told} nodes 9`,
    'info depth 2 multipv 2 score cp 777',
  ];
  engine.script = [bestmove('a2a3', ...lines)];
  expect((await evaluatePosition(fen)).score).toBe(score);
});

test('an answer that comes too late is nobody’s', async () => {
  let answerLate = () => {};
  engine.script = [(say) => (answerLate = () => say('bestmove a2a3')), bestmove('h2h4')];
  const first = expect(pickEngineMove(white, 5)).rejects.toThrow('엔진이 답하지 않아요.');
  const second = pickEngineMove(white, 5);
  await vi.advanceTimersByTimeAsync(29_999);
  expect(engine.workers).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(1);
  answerLate();
  await first;
  expect(await second).toBe('h2h4');
  expect(engine.workers).toHaveLength(2);
});

test('an engine that can’t be loaded is tried again for the next question', async () => {
  engine.starts = false;
  await expect(pickEngineMove(white, 5)).rejects.toThrow('체스 엔진을 불러오지 못했어요.');
  engine.starts = true;
  engine.script = [bestmove('e2e4')];
  expect(await pickEngineMove(white, 5)).toBe('e2e4');
});

test('when the engine is stopped, nobody waits for it any longer', async () => {
  engine.script = [() => {}, bestmove('e2e4')];
  const waiting = [pickEngineMove(white, 5), evaluatePosition(white)];
  await vi.advanceTimersByTimeAsync(0);
  stopChessEngine();
  const ends = await Promise.allSettled(waiting);
  expect(ends.map(({ status }) => status)).toEqual(['rejected', 'rejected']);
  expect(engine.workers).toHaveLength(1);
  expect(await pickEngineMove(white, 5)).toBe('e2e4');
});
