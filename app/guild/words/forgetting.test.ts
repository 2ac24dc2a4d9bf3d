import { expect, test } from 'vitest';

import { minute } from '~/base/durations';

import { activation } from './forgetting';

const now = 1_000 * minute;

test.each([
  [[0], 0.99],
  [[10], 0.73],
  [[20], 0.5],
  [[60], 0.17],
  [[500], 0.01],
  [[60, 60], 0.59],
  [[-5], 0],
  [[], 0],
])('moments %j minutes ago are present by %d', (ages, presence) => {
  const times = ages.map((age) => now - age * minute);
  expect(activation(times, now)).toBeCloseTo(presence, 1);
});
