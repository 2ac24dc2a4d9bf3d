import type { ChordRecord } from '../harmony/scale-chords';
import { memberAt } from '../harmony/weighted-choice';
import type { SongEvent } from '../song/song-events';
import { beatsOf, stepsBy, strike, type BandMaker } from './accompanist';
import { closeVoicing, hasInterval, noteAbove } from './close-voicing';

/** The first of the intervals that the chord has. */
const firstOf = (chord: ChordRecord, intervals: readonly number[]): number | undefined =>
  intervals.find((interval) => hasInterval(chord, interval));

/** One piano: a low root, and the chord broken upwards and down again. */
export const pianoBand: BandMaker =
  ({ beats, length }, random) =>
  (chord) => {
    const low = noteAbove(chord.root, 36);
    const root = low + 12;
    const third = firstOf(chord, [4, 3, 5, 2]) ?? 7;
    const fifth = firstOf(chord, [7, 6, 8]) ?? 12;
    const seventh = firstOf(chord, [10, 11]);
    const bass: SongEvent[] = [{ start: 0, len: 0, midi: low, level: 0.55, role: 'bass' }];
    if (beats === 4 && random() < 0.5) {
      bass.push({
        start: 8,
        len: 0,
        midi: low + (fifth === 12 ? 7 : fifth),
        level: 0.38,
        role: 'bass',
      });
    }
    const octave = root + 12;
    const top = octave + (seventh !== undefined && random() < 0.5 ? seventh : fifth);
    const peak = beats === 4 ? [top, octave + third] : [];
    const notes = [root, root + fifth, octave, octave + third, ...peak, octave, root + fifth];
    const broken = notes.map((midi, place): SongEvent => {
      const start = Math.round((place * length) / notes.length);
      return {
        start,
        len: 0,
        midi,
        level: place === 0 ? 0.36 : 0.28 + random() * 0.05,
        role: 'chord',
      };
    });
    return [...bass, ...broken];
  };

/** An electric piano over a bass that jumps octaves, and a synthesizer that never rests. */
export const kaiwaiBand: BandMaker = (grid, random) => (chord) => {
  const half = grid.length / 2;
  const eighth = grid.beat / 2;
  const chordAt = (start: number) => (start >= half && chord.mid) || chord;
  const eighths = stepsBy(grid, eighth);
  const bass = eighths.map((start, place): SongEvent => {
    const midi = noteAbove(chordAt(start).root, 33) + (place % 2 ? 12 : 0);
    return { start, len: eighth, midi, level: place % 2 ? 0.52 : 0.62, role: 'bass' };
  });
  const chords = [0, half].flatMap((start) =>
    closeVoicing(chordAt(start), 57).map((midi): SongEvent => ({
      start,
      len: half - 1,
      midi,
      level: 0.2 + random() * 0.03,
      role: 'chord',
    })),
  );
  const isRising = random() < 0.6;
  const pad = eighths.map((start, place): SongEvent => {
    const notes = closeVoicing(chordAt(start), 64);
    return { start, len: eighth, midi: cycled(notes, place, isRising), level: 0.14, role: 'pad' };
  });
  return [...bass, ...chords, ...pad];
};

/** Stabs between the beats, a bass on the eighths, and quick arpeggios. */
export const houseBand: BandMaker = (grid, random) => (chord) => {
  const { beat, length } = grid;
  const low = noteAbove(chord.root, 36);
  const notes = closeVoicing(chord, 57);
  const eighth = Math.max(1, beat / 2);
  const bass = stepsBy(grid, eighth).map((start, place): SongEvent => {
    const isOdd = place % 2 === 1;
    return {
      start,
      len: eighth,
      midi: low + (isOdd ? 12 : 0),
      level: isOdd ? 0.5 : 0.66,
      role: 'bass',
    };
  });
  const stabs = beatsOf(grid).flatMap((start) =>
    notes.map((midi): SongEvent => ({
      start: start + eighth,
      len: 1,
      midi,
      level: 0.22 + random() * 0.04,
      role: 'chord',
    })),
  );
  if (random() < 0.35) {
    stabs.push(...strike(notes, { start: length - 1, len: 1, level: 0.17, role: 'chord' }));
  }
  const isRising = random() < 0.6;
  const pad = stepsBy(grid, 1).map((start): SongEvent => {
    const midi = cycled(notes, start, isRising) + 12;
    return { start, len: 1, midi, level: start % beat === 0 ? 0.15 : 0.11, role: 'pad' };
  });
  return [...bass, ...stabs, ...pad];
};

/** The notes in turn, upwards or downwards. */
const cycled = (notes: readonly number[], place: number, isRising: boolean): number => {
  const turn = place % notes.length;
  return memberAt(notes, isRising ? turn : notes.length - 1 - turn);
};
