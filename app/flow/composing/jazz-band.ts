import { modulo } from '../harmony/pitch-sets';
import type { ChordRecord } from '../harmony/scale-chords';
import { weightedKey, type RandomSource } from '../harmony/weighted-choice';
import type { SongEvent } from '../song/song-events';
import { beatsOf, strike, type BandMaker } from './accompanist';
import { closeVoicing, noteAbove } from './close-voicing';
import { readRhythm, type MeterGrid } from './melody-grid';

type Comping = (chord: ChordRecord, grid: MeterGrid, random: RandomSource) => SongEvent[];

/** Chords over a bass that walks through the bar, or with `isCalm` plays twice. */
const jazzBand =
  (comping: Comping, isCalm = false): BandMaker =>
  (grid, random) =>
  (chord, next) => [
    ...jazzBass(chord, next, grid, isCalm, random),
    ...comping(chord, grid, random),
  ];

const compingRhythms = {
  'o--...o-........': 3,
  '......o-......o-': 2,
  '....o-......o-..': 1.5,
  'o-----..........': 1,
  '..o-....o--.....': 1.2,
  '......o---......': 1,
  'o-........o-....': 1,
};

/** A piano that throws in a chord here and there. */
export const compBand = jazzBand((chord, { length }, random) =>
  readRhythm(weightedKey(compingRhythms, random))
    .filter(({ start }) => start < length)
    .flatMap(({ start, len }) =>
      strike(closeVoicing(chord), { start, len, level: 0.3 + random() * 0.04, role: 'chord' }),
    ),
);

/** A guitar on every beat, and saxophones behind it. */
export const bigBand = jazzBand((chord, grid) => [
  ...beatsOf(grid).flatMap((start, beat) =>
    strike(closeVoicing(chord, 55), {
      start,
      len: 2,
      level: beat % 2 ? 0.27 : 0.22,
      role: 'chord',
    }),
  ),
  ...strike(closeVoicing(chord, 58), {
    start: 0,
    len: Math.round(grid.length * 0.9),
    level: 0.13,
    role: 'pad',
  }),
]);

/** A piano that lets its chords stand. */
export const balladBand = jazzBand((chord, { beats, length }, random) => {
  const notes = closeVoicing(chord);
  const first = strike(notes, { start: 0, len: length / 2, level: 0.26, role: 'chord' });
  if (beats !== 4 || random() >= 0.7) return first;
  const start = random() < 0.7 ? 8 : 14;
  const len = random() < 0.7 ? 6 : 2;
  return [...first, ...strike(notes, { start, len, level: 0.19, role: 'chord' })];
}, true);

/** Rhythm guitars that chop: long and short, with a brush of the strings before the short one. */
export const pompeBand = jazzBand((chord, grid) => {
  const notes = closeVoicing(chord, 55);
  return beatsOf(grid).flatMap((start, beat) =>
    beat % 2 === 0
      ? strike(notes, { start, len: 2, level: 0.26, role: 'chord' })
      : [
          ...strike(notes, { start: start - 1, len: 1, level: 0.12, role: 'chord' }),
          ...strike(notes, { start, len: 1, level: 0.36, role: 'chord' }),
        ],
  );
}, true);

function jazzBass(
  chord: ChordRecord,
  next: ChordRecord,
  { beats, length }: MeterGrid,
  isCalm: boolean,
  random: RandomSource,
): SongEvent[] {
  const root = noteAbove(chord.root, 33);
  const approach = approachTo(next, root, random);
  const count = isCalm ? 2 : beats;
  const notes =
    count <= 2
      ? [root, random() < 0.5 ? approach : root + (root + 7 > 50 ? -5 : 7)]
      : [root, ...walkBetween(chord, root, approach, count - 2, random), approach];
  return notes.map((midi, place) => ({
    start: Math.round((place * length) / count),
    len: 0,
    midi,
    level: place === 0 ? 0.62 : count <= 2 ? 0.5 : 0.52,
    role: 'bass',
  }));
}

/** The note that leads to the next chord's root: beside it, or a fifth away. */
function approachTo(next: ChordRecord, from: number, random: RandomSource): number {
  const low = noteAbove(next.root, 33);
  const root = Math.abs(low - from) > 6 ? low - 12 * Math.sign(low - from) : low;
  const note =
    random() < 0.7 ? root + (random() < 0.55 ? -1 : 1) : root + (random() < 0.5 ? 7 : -5);
  if (note < 31) return note + 12;
  return note > 50 ? note - 12 : note;
}

/** Of all ways through the chord, one that moves little, keeps its direction and never stands still. */
function walkBetween(
  chord: ChordRecord,
  from: number,
  to: number,
  count: number,
  random: RandomSource,
): number[] {
  const intervals = [...chord.pitches.map((pitch) => modulo(pitch - chord.root, 12)), 2];
  const notes = intervals
    .flatMap((up) => [from + up, from + up - 12, from + up + 12])
    .filter((midi) => midi >= 31 && midi <= 50 && midi !== from);
  const steps = [...new Set(notes)];
  let ways: number[][] = [[]];
  for (let left = count; left > 0; left -= 1) {
    ways = ways.flatMap((way) => steps.map((midi) => [...way, midi]));
  }
  const costs = ways.map((way) => walkCost([from, ...way, to]) + random() * 5);
  return ways[costs.indexOf(Math.min(...costs))] ?? [];
}

function walkCost(notes: readonly number[]): number {
  let cost = 0;
  let direction = 0;
  for (const [place, midi] of notes.slice(1).entries()) {
    const move = midi - (notes[place] ?? midi);
    cost += Math.abs(move) + (Math.abs(move) > 7 ? 6 : 0) + (move === 0 ? 8 : 0);
    if (direction * move < 0) cost += 2.5;
    direction = Math.sign(move) || direction;
  }
  return cost;
}
