import { expect, it } from 'vitest';

import { fnv1a, mulberry32 } from '~/base/seeded-draws';

import { bankGrains } from '../song/grain-shapes';
import { foldGrainRate, makeGrain, zeroCrossHz } from './grains';
import { peakOf, render } from './signal-kit';

it('makes each grain of a bank alone as it comes in a row', () => {
  const draw = mulberry32(fnv1a('abc123'));
  const heard = new Set<number>();
  for (const { kind, start } of bankGrains('abc123')) {
    const inRow = makeGrain(draw);
    const alone = makeGrain(mulberry32(start));
    expect(alone.kind).toBe(kind);
    // The breath is left out; another grain took its place.
    if (inRow.kind !== 11) expect(alone.d.every((value, i) => value === inRow.d[i])).toBe(true);
    expect(peakOf(alone.d)).toBeGreaterThan(0.3);
    expect(peakOf(alone.d)).toBeLessThan(0.96);
    heard.add(kind);
  }
  expect([...heard].toSorted((a, b) => a - b)).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10]);
});

it('keeps grains where ears like them', () => {
  const sine = render(0.1, 48_000, (time) => Math.sin(2 * Math.PI * 440 * time));
  expect(Math.abs(zeroCrossHz(sine, 48_000) - 440)).toBeLessThan(10);
  expect(foldGrainRate(3000, 8)).toBe(2);
  expect(foldGrainRate(20, 1)).toBe(4);
  expect(foldGrainRate(0, 8)).toBe(8);
});
