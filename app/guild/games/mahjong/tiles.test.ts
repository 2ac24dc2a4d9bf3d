import { expect, test } from 'vitest';

import { rankSeats, seatWind } from './seats';
import {
  doraIndicators,
  nextKind,
  sortTiles,
  tileCode,
  tileKind,
  tileName,
  uraIndicators,
} from './tiles';

test('tiles have names and codes, and a red five comes first', () => {
  expect(sortTiles([17, 135, 16]).map((tile) => [tileCode(tile), tileName(tile)])).toEqual([
    ['0m', '적5만'],
    ['5m', '5만'],
    ['7z', '중'],
  ]);
  expect([8, 17, 26, 30, 33].map(nextKind)).toEqual([0, 9, 18, 27, 31]);
  expect(tileKind(135)).toBe(33);
});

test('an indicator that was shown before a kan is still shown after it', () => {
  const dealt = Array.from({ length: 14 }, (_, at) => at + 1);
  const drawn = (kans: number) => [...dealt.slice(kans), ...dealt.slice(0, kans)];
  const shown = [0, 1, 2].map((kans) => ({ dead: drawn(kans), dora: kans + 1 }));
  expect(shown.map(doraIndicators)).toEqual([[5], [5, 6], [5, 6, 7]]);
  expect(shown.map(uraIndicators)).toEqual([[10], [10, 11], [10, 11, 12]]);
});

test('winds and ranks are counted from the dealers', () => {
  const round = { wind: 0, kyoku: 3, honba: 0, sticks: 0 };
  expect(seatWind({ firstDealer: 2, round }, 0)).toBe(3);
  const players = [1, 1, 0, 1].map((score) => ({ id: '', name: '', kind: 'bot' as const, score }));
  expect(rankSeats({ players, firstDealer: 3 })).toEqual([3, 0, 1, 2]);
});
