import { clamp } from '~/base/numbers';

import { majorSteps, modulo, scaleSteps } from '../harmony/pitch-sets';
import type { ChordRecord } from '../harmony/scale-chords';
import type { NodeRecord } from '../song/song-records';
import { audioNow, type Band } from './band';

/** Whether a note may sound, whatever its octave. */
export type PitchTest = (midi: number) => boolean;

export function inScale(band: Band): PitchTest {
  const { scale, root } = band.song.get();
  const steps = scaleSteps(scale) ?? majorSteps;
  return (midi) => steps.includes(modulo(midi - root, 12));
}

/** The chord at an audio time; before the first bar, that bar's. */
export function chordAt(band: Band, time: number): ChordRecord | null {
  const { chords: at } = band.harmony;
  const entry = at.findLast(({ time: start }) => start <= time + 1e-4);
  if (!entry) return at[0]?.chord ?? null;
  return entry.chord.mid && time >= entry.middle - 1e-4 ? entry.chord.mid : entry.chord;
}

/** The notes of the chord while chords are on, else those of the scale. */
export function allowedAt(band: Band, time: number): PitchTest {
  const chord = band.song.get().chord ? chordAt(band, time) : null;
  return chord ? (midi) => chord.pitches.includes(modulo(midi, 12)) : inScale(band);
}

/** The nearest note that is allowed; of two equally near ones the higher. */
export function snap(place: number, isAllowed: PitchTest): number {
  const middle = Math.round(place);
  for (let distance = 0; distance < 12; distance += 1) {
    const pair = [middle + distance, middle - distance];
    if (place < middle) pair.reverse();
    const found = pair.find(isAllowed);
    if (found !== undefined) return found;
  }
  return middle;
}

/** Goes as many allowed notes up, or down for a negative number. */
export function stepIn(midi: number, steps: number, isAllowed: PitchTest): number {
  const direction = Math.sign(steps);
  let note = midi;
  for (let left = Math.abs(steps); left > 0; left -= 1) {
    const from = note;
    do note += direction;
    while (!isAllowed(note) && Math.abs(note - from) < 12);
  }
  return note;
}

/** The lowest and the highest note of an instrument. */
export const inRange = (midi: number): number => clamp(midi, 21, 108);

/** The note of a node's height on the board. */
export const heightNote = ({ y }: Pick<NodeRecord, 'y'>): number => 60 + (0.5 - y) * 36;

export const baseNote = (
  band: Band,
  node: Pick<NodeRecord, 'y'>,
  time: number = audioNow(band),
): number => inRange(snap(heightNote(node), allowedAt(band, time)));
