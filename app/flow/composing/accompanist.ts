import type { ChordRecord } from '../harmony/scale-chords';
import type { RandomSource } from '../harmony/weighted-choice';
import type { SongEvent } from '../song/song-events';
import type { MeterGrid } from './melody-grid';

/** Plays one bar after the other, and remembers what it played. `next` is the chord of the bar behind. */
export type Accompanist = (chord: ChordRecord, next: ChordRecord) => SongEvent[];

/** Draws how a band plays in this song. */
export type BandMaker = (grid: MeterGrid, random: RandomSource) => Accompanist;

/** Several notes at once. */
export const strike = (notes: readonly number[], how: Omit<SongEvent, 'midi'>): SongEvent[] =>
  notes.map((midi) => ({ ...how, midi }));

/** Where the beats of a bar begin. */
export const beatsOf = ({ beat, beats }: MeterGrid): number[] =>
  Array.from({ length: beats }, (_, at) => at * beat);

/** Every `every`th sixteenth of a bar. */
export const stepsBy = ({ length }: MeterGrid, every: number): number[] =>
  Array.from({ length: Math.ceil(length / every) }, (_, at) => at * every);
