import { expect, test } from 'vitest';

import { activities, anyGameLive, gameLive, liveGameInfo, readActivities } from './activities';
import type { ChessGame } from './game-records';

const chess: ChessGame = {
  kind: 'chess',
  opponent: 'ari',
  opponentName: '아리',
  user: 'w',
  strength: 5,
  moves: [{ san: 'e4', uci: 'e2e4', by: 'user', eval: 30 }],
  startedAt: 1000,
  at: 1000,
  result: null,
  undos: 0,
  opening: null,
};

test('what was saved damaged is mended, or left out with its room', () => {
  const players = [{}, {}, {}, {}];
  const saved = {
    kept: chess,
    mended: {
      ...chess,
      opponentName: 3,
      strength: 27,
      rated: 1,
      moves: [
        { uci: 'e2e4', by: 'user' },
        { san: 'e5', uci: 'e7e5', by: 'servant', eval: 'x' },
      ],
      result: { how: 'checkmate', winner: 'nobody' },
    },
    'without a colour': { ...chess, user: 'red' },
    'without moves': { ...chess, moves: null },
    'three at the table': { kind: 'mahjong', players: players.slice(1), round: { kyoku: 0 } },
    'taken as it is': { kind: 'mahjong', players, round: { kyoku: 0 } },
  };
  expect(readActivities(saved)).toEqual({
    kept: chess,
    mended: {
      ...chess,
      opponentName: '상대',
      strength: 20,
      moves: [{ san: 'e5', uci: 'e7e5', by: 'servant', eval: null }],
      result: { how: 'checkmate', winner: null },
    },
    'taken as it is': saved['taken as it is'],
  });
  expect(readActivities([chess])).toEqual({});
});

test('a game is live until it ends or rests for ten minutes; the room that began first is named', () => {
  const second = { ...chess, opponent: 'minsu', at: 500_000 };
  activities.set({ 'servant:ari': chess, 'servant:minsu': second });
  expect(liveGameInfo(600_000)).toEqual({ name: '체스', with: ['ari'] });
  expect(liveGameInfo(601_000)).toEqual({ name: '체스', with: ['minsu'] });
  expect(anyGameLive(1_100_000)).toBe(false);
  expect(gameLive({ ...chess, result: { winner: null, how: 'draw' } }, 2000)).toBe(false);
  activities.set({});
});
