import { expect, it } from 'vitest';

import { matchingOffers } from './offers';

const offersOf = (...labels: readonly string[]) =>
  labels.map((label) => ({ label, from: 0, to: 0, insert: '' }));

it.each([
  ['마', ['마인드맵', '막대그래프', '큰 마당']],
  ['ㅁ', ['막대그래프', '마인드맵', '큰 마당']],
  ['표', []],
])('offers for %j: %j', (typed, labels) => {
  const offers = offersOf('큰 마당', '원그래프', '막대그래프', '마인드맵');
  expect(matchingOffers(offers, typed).map(({ label }) => label)).toEqual(labels);
});
