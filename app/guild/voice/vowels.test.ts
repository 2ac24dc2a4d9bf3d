import { expect, test } from 'vitest';

import { vowels } from './speech-record';
import { cepstralEnvelope, mouthLevel, vowelTemplates, vowelWeights } from './vowels';

test('a mouth opens with the loudness', () => {
  const levels = [0, 0.01, 0.0708, 0.5012, 1].map((rms) => Number(mouthLevel(rms).toFixed(2)));
  expect(levels).toEqual([0, 0, 0.5, 1, 1]);
});

/** A spectrum with this height in dB at each frequency. */
const spectrumOf = (heightAt: (frequency: number) => number, count = 1_024, sampleRate = 48_000) =>
  Float32Array.from({ length: count }, (_, bin) => heightAt((bin * sampleRate) / (2 * count)));

test.each(vowels)(
  'the shape of "%s" is found in a spectrum, whatever the voice’s own tone',
  (vowel) => {
    const template = vowelTemplates[vowel];
    const spectrum = spectrumOf((frequency) => {
      const band = Math.min(13, Math.max(0, (13 * Math.log(frequency / 250 || 1)) / Math.log(18)));
      const [from = 0, to = from] = template.slice(Math.floor(band));
      const harmonics = 4 * Math.cos((2 * Math.PI * frequency) / 220);
      return -60 + 10 * (from + (to - from) * (band % 1)) + harmonics;
    });
    const weights = vowelWeights(cepstralEnvelope(spectrum, 48_000));
    const sum = Object.values(weights).reduce((whole, weight) => whole + weight, 0);
    expect(sum).toBeCloseTo(1);
    expect(vowels.toSorted((one, other) => weights[other] - weights[one])[0]).toBe(vowel);
  },
);

test('a spectrum of silence has no shape', () => {
  const envelope = cepstralEnvelope(
    spectrumOf(() => -Infinity),
    48_000,
  );
  expect(Math.max(...envelope.map(Math.abs))).toBeCloseTo(0);
});
