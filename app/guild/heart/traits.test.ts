import { expect, test } from 'vitest';

import { pickInterests } from './interests';
import {
  moodSensitivity,
  shiftedTraits,
  traitLevel,
  traitLevelWord,
  traitShiftWords,
} from './traits';

test('a character is set in whole steps, and what is not set is usual', () => {
  expect([traitLevel({ e: 1.6 }, 'e'), traitLevel({ e: -9 }, 'e'), traitLevel({}, 'e')]).toEqual([
    2, -2, 0,
  ]);
  expect([0, 1, -2].map((level) => traitLevelWord('e', level))).toEqual([
    '보통',
    '활발함',
    '아주 조용함',
  ]);
  expect([-2, 0, 2].map((n) => moodSensitivity({ n }))).toEqual([0.5, 1, 1.5]);
});

test('the moment shifts it', () => {
  const feeling = { p: 0.5, a: 0.5, d: 0 };
  expect(shiftedTraits({ e: 2 }, { feeling, stage: 4, hour: 12 })).toMatchObject({ e: 2, a: 0.8 });
  expect(shiftedTraits({}, { hour: 4 }).e).toBeCloseTo(-0.3);
  expect(shiftedTraits({}, { hour: 5 }).e).toBeCloseTo(0);
  expect(traitShiftWords({ feeling, stage: 4 })).toBe('활발함 · 다정함 · 조금 별남');
});

test('interests are drawn from the seed', () => {
  expect(pickInterests(0)).toEqual(pickInterests(1));
  expect(new Set(pickInterests(2 ** 32 - 1)).size).toBe(3);
});
