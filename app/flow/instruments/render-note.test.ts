import { expect, it } from 'vitest';

import { renderNote } from './render-note';
import { noteHz, peakOf, type Samples } from './signal-kit';

const sampleRate = 48_000;

const areSame = (one: Samples, other: Samples): boolean =>
  one.length === other.length && one.every((value, frame) => value === other[frame]);

/** How strong one pitch is in the first half second. */
function strength(samples: Samples, hz: number): number {
  const length = Math.min(samples.length, sampleRate / 2);
  let [re, im] = [0, 0];
  for (let frame = 0; frame < length; frame += 1) {
    const window = 1 - Math.cos((2 * Math.PI * frame) / length);
    const angle = (2 * Math.PI * hz * frame) / sampleRate;
    re += (samples[frame] ?? 0) * window * Math.cos(angle);
    im += (samples[frame] ?? 0) * window * Math.sin(angle);
  }
  return Math.hypot(re, im);
}

/** Name, seconds, and how many octaves above its note it sounds; none for what has no pitch. */
const instruments: readonly (readonly [string, number, number?])[] = [
  ['piano', 3.2, 0],
  ['cut', 1.1, 0],
  ['finger', 1.4, 0],
  ['slap', 1.2, 0],
  ['nylon', 1.9, 0],
  ['bstring', 1.5, 0],
  ['harp', 3.2, 0],
  ['pizz', 0.7, 0],
  ['guitar', 1.6, 0],
  ['pluck', 2.6, 0],
  ['strings', 2.2, 0],
  ['violin', 1.8, 0],
  ['pad', 3.6, 0],
  ['saw', 1.5, 0],
  ['slead', 1.6, 0],
  ['brass', 1.4, 0],
  ['rbass', 0.4, 0],
  ['sawb', 1.4, 0],
  ['vibsyn', 1.8, 0],
  ['sawsyn', 1.3, 0],
  ['vchop', 1.4, 0],
  ['ep', 2.4, 0],
  ['dx', 2.6, 0],
  ['flute', 1.5, 0],
  ['ocarina', 1.3, 0],
  ['accordion', 1.6, 0],
  ['sax', 1.8, 0],
  ['trumpet', 1.6, 0],
  ['clarinet', 1.6, 0],
  ['sqlead', 1.6, 0],
  ['square', 0.55, 0],
  ['tri', 0.42, 0],
  ['bell', 1.8, 1],
  ['mallet', 1.6, 0],
  ['box', 2.4, 1],
  ['bowl', 6, 0],
  ['vibes', 3.2, 0],
  ['clap', 0.38],
  ['rim', 0.09],
  ['shaker', 0.11],
  ['ride', 2.4],
  ['chick', 0.14],
  ['brush', 0.24],
  ['sweep', 0.62],
  ['noise', 0.22],
  ['drum', 0.45],
  ['kedm', 0.4],
  ['khard', 0.4],
  ['k80', 0.6],
  ['k808', 0.45],
  ['kazoo', 0.55],
];

const rows = instruments.map(([inst, seconds, octave]) => ({ inst, seconds, octave }));

it.each(rows)('plays $inst in tune, at one level and without clicks', (row) => {
  const { inst, seconds, octave } = row;
  const note = renderNote(inst, 60, sampleRate);
  expect(note.length).toBe(Math.floor(seconds * sampleRate));
  expect(peakOf(note)).toBeGreaterThan(0.4);
  expect(peakOf(note)).toBeLessThanOrEqual(0.96);
  expect(Math.abs(note[0] ?? 1)).toBeLessThan(0.01);
  expect(Math.abs(note.at(-1) ?? 1)).toBeLessThan(0.01);
  expect(areSame(renderNote(inst, 60, sampleRate), note)).toBe(true);
  if (octave === undefined) return;
  const semitones = [-2, -1, 0, 1, 2].map((off) => ({
    off,
    strength: strength(note, noteHz(60 + 12 * octave + off)),
  }));
  expect(semitones.toSorted((a, b) => b.strength - a.strength)[0]?.off).toBe(0);
});

it('gives sound at every rate at which headsets play', () => {
  const broken = [8000, 11_025, 16_000].flatMap((rate) =>
    instruments.flatMap(([inst]) =>
      [36, 60, 84, 102]
        .filter((midi) => !(peakOf(renderNote(inst, midi, rate)) <= 1.5))
        .map((midi) => `${inst} ${midi} at ${rate}`),
    ),
  );
  expect(broken).toEqual([]);
});

it('gives only the square a duty, always without an offset', () => {
  expect(
    areSame(renderNote('piano', 60, sampleRate, 0.5), renderNote('piano', 60, sampleRate)),
  ).toBe(true);
  for (const duty of [0.125, 0.25, 0.5]) {
    const square = renderNote('square', 48, sampleRate, duty);
    const mean = square.reduce((sum, value) => sum + value, 0) / square.length;
    expect(Math.abs(mean)).toBeLessThan(0.005);
  }
});
