import type { ChordRecord } from '../harmony/scale-chords';
import { memberAt } from '../harmony/weighted-choice';
import type { SongEvent } from '../song/song-events';
import { beatsOf, stepsBy, strike, type BandMaker } from './accompanist';
import { closeVoicing, hasInterval, pcAbove } from './close-voicing';

/** The first of the intervals that the chord has. */
const firstOf = (chord: ChordRecord, intervals: readonly number[]): number | undefined =>
  intervals.find((interval) => hasInterval(chord, interval));

/** One piano: a low root, and the chord broken upwards and down again. */
export const pianoBand: BandMaker =
  ({ beats, length }, rnd) =>
  (chord) => {
    const low = pcAbove(chord.root, 36);
    const root = low + 12;
    const third = firstOf(chord, [4, 3, 5, 2]) ?? 7;
    const fifth = firstOf(chord, [7, 6, 8]) ?? 12;
    const seventh = firstOf(chord, [10, 11]);
    const bass: SongEvent[] = [{ s: 0, len: 0, m: low, v: 0.55, role: 'bass' }];
    if (beats === 4 && rnd() < 0.5) {
      bass.push({ s: 8, len: 0, m: low + (fifth === 12 ? 7 : fifth), v: 0.38, role: 'bass' });
    }
    const octave = root + 12;
    const top = octave + (seventh !== undefined && rnd() < 0.5 ? seventh : fifth);
    const peak = beats === 4 ? [top, octave + third] : [];
    const notes = [root, root + fifth, octave, octave + third, ...peak, octave, root + fifth];
    const broken = notes.map((m, place): SongEvent => {
      const s = Math.round((place * length) / notes.length);
      return { s, len: 0, m, v: place === 0 ? 0.36 : 0.28 + rnd() * 0.05, role: 'chord' };
    });
    return [...bass, ...broken];
  };

/** An electric piano over a bass that jumps octaves, and a synthesizer that never rests. */
export const kaiwaiBand: BandMaker = (grid, rnd) => (chord) => {
  const half = grid.length / 2;
  const eighth = grid.beat / 2;
  const chordAt = (s: number) => (s >= half && chord.mid) || chord;
  const eighths = stepsBy(grid, eighth);
  const bass = eighths.map((s, place): SongEvent => {
    const m = pcAbove(chordAt(s).root, 33) + (place % 2 ? 12 : 0);
    return { s, len: eighth, m, v: place % 2 ? 0.52 : 0.62, role: 'bass' };
  });
  const chords = [0, half].flatMap((s) =>
    closeVoicing(chordAt(s), 57).map((m): SongEvent => ({
      s,
      len: half - 1,
      m,
      v: 0.2 + rnd() * 0.03,
      role: 'chord',
    })),
  );
  const isRising = rnd() < 0.6;
  const pad = eighths.map((s, place): SongEvent => {
    const notes = closeVoicing(chordAt(s), 64);
    return { s, len: eighth, m: cycled(notes, place, isRising), v: 0.14, role: 'pad' };
  });
  return [...bass, ...chords, ...pad];
};

/** Stabs between the beats, a bass on the eighths, and quick arpeggios. */
export const houseBand: BandMaker = (grid, rnd) => (chord) => {
  const { beat, length } = grid;
  const low = pcAbove(chord.root, 36);
  const notes = closeVoicing(chord, 57);
  const eighth = Math.max(1, beat / 2);
  const bass = stepsBy(grid, eighth).map((s, place): SongEvent => {
    const isOdd = place % 2 === 1;
    return { s, len: eighth, m: low + (isOdd ? 12 : 0), v: isOdd ? 0.5 : 0.66, role: 'bass' };
  });
  const stabs = beatsOf(grid).flatMap((start) =>
    notes.map((m): SongEvent => ({
      s: start + eighth,
      len: 1,
      m,
      v: 0.22 + rnd() * 0.04,
      role: 'chord',
    })),
  );
  if (rnd() < 0.35) stabs.push(...strike(notes, { s: length - 1, len: 1, v: 0.17, role: 'chord' }));
  const isRising = rnd() < 0.6;
  const pad = stepsBy(grid, 1).map((s): SongEvent => {
    const m = cycled(notes, s, isRising) + 12;
    return { s, len: 1, m, v: s % beat === 0 ? 0.15 : 0.11, role: 'pad' };
  });
  return [...bass, ...stabs, ...pad];
};

/** The notes in turn, upwards or downwards. */
const cycled = (notes: readonly number[], place: number, isRising: boolean): number => {
  const turn = place % notes.length;
  return memberAt(notes, isRising ? turn : notes.length - 1 - turn);
};
