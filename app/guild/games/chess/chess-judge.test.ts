import { expect, test } from 'vitest';

import {
  adjustedStrength,
  eventOfTurn,
  gradeUserMove,
  randomMoveChance,
  ratedStrength,
} from './chess-judge';

const move = (score: number | null) => ({ san: '', uci: '', by: 'user' as const, eval: score });

test.each([
  ['w', [-100], 'mistake'],
  ['w', [-35], 'inaccuracy'],
  ['w', [0, 100, -150], 'blunder'],
  ['b', [0, 59], 'ok'],
  ['b', [0, -400], 'ok'],
  ['b', [100, 9_000], 'blunder'],
  ['b', [1_600, 9_000], 'ok'],
  ['b', [null, 100], null],
] as const)('%s after the scores %j made a move that is: %s', (user, scores, grade) => {
  expect(gradeUserMove({ user, moves: scores.map(move) }, scores.length - 1)).toBe(grade);
});

test.each([
  [-650, 1, 1 / 3],
  [-600, 1, 1 / 3],
  [-300, 3, 0],
  [299, 5, 0],
  [350, 6.5, 0],
  [600, 8, 0],
])('with %d for the user, a servant of 5 plays at %d', (score, strength, chance) => {
  expect(adjustedStrength(5, score)).toBe(strength);
  expect(randomMoveChance(strength)).toBeCloseTo(chance);
});

test.each([
  [5, 0, 'user', 8],
  [5, 0, 'servant', 3],
  [5, 3, null, 5.4],
  [5, 10, 'user', 6.5],
  [0.5, 10, 'servant', 0],
] as const)(
  'a strength of %d after %d games, won by %s, becomes %d',
  (strength, games, by, next) => {
    expect(ratedStrength({ strength, games }, by)).toBe(next);
  },
);

test.each([
  ['mistake', true, 'Qxf7#', true, 'end'],
  ['blunder', true, 'Bb4+', false, 'user-blunder'],
  ['ok', true, 'Bxb4+', false, 'servant-check'],
  [null, true, 'Bxb4', false, 'user-best'],
  ['inaccuracy', false, 'Bxb4', false, 'servant-capture'],
  ['inaccuracy', false, 'Bb4', false, 'quiet'],
] as const)('%s, best: %s, answered by %s, ended: %s: %s', (grade, best, san, ended, event) => {
  expect(eventOfTurn(grade, best, san, ended)).toBe(event);
});
