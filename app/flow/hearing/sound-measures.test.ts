import { expect, test } from 'vitest';

import { lcgNoise, render, tau } from '../instruments/signal-kit';
import { hearingRate, measureSound, spectrumLine } from './sound-measures';

const sine = (hz: number, level: number, phase = 0) =>
  render(4, hearingRate, (time) => level * Math.sin(tau * hz * time + phase));

test('a tone of 997 Hz has the loudness that the standard says', () => {
  const left = sine(997, 10 ** (-23 / 20));
  const { lufs, truePeak, monoLoss } = measureSound({ left, right: left });
  expect(lufs).toBeCloseTo(-23, 1);
  expect(truePeak).toBeCloseTo(-23, 1);
  expect(monoLoss).toBeCloseTo(0, 5);
});

test('a peak between two samples is found, and so are sides that cancel each other', () => {
  const left = sine(hearingRate / 4, 1, Math.PI / 4);
  const right = left.map((value) => -0.9 * value);
  const { truePeak, monoLoss } = measureSound({ left, right });
  expect(Math.abs(truePeak)).toBeLessThan(0.2);
  expect(monoLoss).toBeGreaterThan(20);
});

test('white noise is as dense in all octaves', () => {
  const draw = lcgNoise(1);
  const left = render(4, hearingRate, draw);
  const { slope, farthest } = spectrumLine(measureSound({ left, right: left }).octaves);
  expect(Math.abs(slope)).toBeLessThan(0.5);
  expect(farthest).toBeLessThan(1.5);
});
