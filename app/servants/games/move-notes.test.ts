import { expect, it } from 'vitest';

import { replayChess } from '~/guild/games/chess/chess-replay';

import { describeChessMove, materialBalance } from './move-notes';

it.each([
  [{ san: 'exd5', by: 'user', captured: 'p' }, '나 exd5 · 상대 폰을 잡음'],
  [{ san: 'Nxf7+', by: 'servant', captured: 'r' }, '유나 Nxf7+ · 내 룩을 잡음 · 체크'],
  [{ san: 'O-O', by: 'servant' }, '유나 O-O · 킹 쪽 캐슬링'],
  [{ san: 'O-O-O#', by: 'user' }, '나 O-O-O# · 외통수 · 퀸 쪽 캐슬링'],
  [{ san: 'bxa8=N', by: 'user', captured: 'r' }, '나 bxa8=N · 상대 룩을 잡음 · 나이트로 승진'],
  [{ san: 'Ng8', by: 'user', end: 'repetition' }, '나 Ng8 · 같은 국면 세 번'],
] as const)('says what %o was', (move, text) => {
  const { who, notes } = describeChessMove(move, '유나');
  expect([`${who} ${move.san}`, ...notes].join(' · ')).toBe(text);
});

it('counts what was taken, and what pawns became', () => {
  const uci = 'e2e4 d7d5 e4d5 d8d5 g1f3 d5d2 c1d2 a7a5 b2b4 a5b4 a2a3 b4a3 h2h3 a3a2 h3h4 a2b1q';
  const moves = uci
    .split(' ')
    .map((move) => ({ uci: move, san: '', by: 'user', eval: null }) as const);
  expect(materialBalance(replayChess({ moves }).history({ verbose: true }))).toEqual({
    w: { taken: ['p', 'q'], lead: -5 },
    b: { taken: ['p', 'p', 'p', 'p', 'n'], lead: 5 },
  });
});
