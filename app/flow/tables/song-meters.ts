/** `quarters`: quarter notes of a bar; `beats` and `strong`: their places, counted in 32nd notes from the bar line. */
export interface SongMeter {
  readonly quarters: number;
  readonly beats: readonly number[];
  readonly strong: readonly number[];
}

export const songMeters = {
  '4/4': { quarters: 4, beats: [0, 8, 16, 24], strong: [16] },
  '3/4': { quarters: 3, beats: [0, 8, 16], strong: [] },
  '6/8': { quarters: 3, beats: [0, 12], strong: [12] },
  '5/4': { quarters: 5, beats: [0, 8, 16, 24, 32], strong: [24] },
  '7/8': { quarters: 3.5, beats: [0, 8, 16], strong: [16] },
} as const satisfies Readonly<Record<string, SongMeter>>;

export type MeterName = keyof typeof songMeters;

/** Steps of a whole note that a node may have. */
export const evenDivisions = [2, 4, 8, 16, 32] as const;
export const tripletDivisions = [6, 12, 24] as const;
