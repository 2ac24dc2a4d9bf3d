import { fnv1a, mulberry32 } from '~/base/seeded-draws';

import { memberAt, weightedKey, type RandomSource } from '../harmony/weighted-choice';
import type { Weights } from '../tables/weights';
import type { SongState } from './song-records';

/**
 * Whatever is uncertain in a song is drawn here, in one order, so that a song number always gives the same
 * song. `Math.random()` has no place in composing and playing.
 */
export interface SongDraws {
  readonly random: RandomSource;
  readonly pick: <Member extends NonNullable<unknown> | null>(list: readonly Member[]) => Member;
  /** A key by weight. Whole numbers come back as texts. */
  readonly pickByWeight: <Key extends string | number>(table: Weights<Key>) => `${Key}`;
  readonly between: (range: readonly [number, number]) => number;
}

/** A whole song, and what it goes on with. */
export interface ReadySong {
  readonly song: SongState;
  readonly draws: SongDraws;
  /** Passes that are left of the progression. */
  readonly reps: number;
}

export const drawsFrom = (random: RandomSource): SongDraws => ({
  random,
  pick: (list) => memberAt(list, Math.floor(random() * list.length)),
  pickByWeight: (table) => weightedKey(table, random),
  between: ([low, high]) => low + random() * (high - low),
});

/** The song's draws. Its grains come from another stream of the same seed. */
export const makeDraws = (seed: string): SongDraws =>
  drawsFrom(mulberry32((fnv1a(seed) ^ 0x9e37_79b9) | 0));

/** A song number of up to six letters and digits. */
export const randomSeed = (random: RandomSource): string => random().toString(36).slice(2, 8);
