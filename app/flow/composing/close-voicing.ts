import { modulo } from '../harmony/pitch-sets';
import type { ChordRecord } from '../harmony/scale-chords';
import { memberAt } from '../harmony/weighted-choice';

/** The pitch's first note from `low` on. */
export const noteAbove = (pitch: number, low: number): number => low + modulo(pitch - low, 12);

export const hasInterval = ({ root, pitches }: ChordRecord, interval: number): boolean =>
  pitches.includes((root + interval) % 12);

/** The chord's notes above `low`, close together. Its root is left to the bass, and of large chords the fifth. */
export function closeVoicing({ root, pitches }: ChordRecord, low = 52): number[] {
  const others = pitches.filter((pitch) => pitch !== root);
  const kept =
    others.length > 3 ? others.filter((pitch) => modulo(pitch - root, 12) !== 7) : others;
  return kept.map((pitch) => noteAbove(pitch, low)).sort((a, b) => a - b);
}

/** A guitar's chord: of the inversions in its range, the one that the hand reaches with the least movement. */
export function bossaVoicing(
  { root, pitches }: ChordRecord,
  before: readonly number[] | null,
): number[] {
  const others = pitches.filter((pitch) => pitch !== root);
  const tones = others.length < 3 ? pitches : others;
  const inversions = tones.flatMap((lowest) =>
    [noteAbove(lowest, 48), noteAbove(lowest, 48) + 12].map((low) =>
      tones.map((pitch) => noteAbove(pitch, low)).sort((a, b) => a - b),
    ),
  );
  const playable = inversions.filter((notes) => memberAt(notes, notes.length - 1) <= 67);
  const clear = playable.filter(([low = 0, next = 12]) => next - low > 1);
  const goal = before ?? [52, 55, 59, 62];
  const moveOf = (notes: readonly number[]) =>
    notes.reduce((sum, midi) => sum + Math.min(...goal.map((from) => Math.abs(from - midi))), 0);
  return (clear.length > 0 ? clear : playable).reduce((best, notes) =>
    moveOf(notes) < moveOf(best) ? notes : best,
  );
}
