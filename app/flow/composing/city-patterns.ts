import type { Weights } from '../tables/weights';

interface BandPattern<Hit> {
  readonly weight: number;
  readonly hits: readonly Hit[];
}

type KeyHit = readonly [start: number, length: number, level: number];

/** Root, ghost note, octave, fifth, the next chord's root, or a note beside that. */
export type BassNote = 'R' | 'G' | 'O' | 'F' | 'N' | 'A';
type BassHit = readonly [start: number, note: BassNote, level: number, length: number];

/** The cutting guitar: muted strings, and what is heard of the chord. */
export const cuttingRhythms: Weights = {
  '.x.xX.x..x.xX.xx': 3,
  'x.xxX.xxx.xxX.xx': 2,
  '..x.X..x..x.X.x.': 2,
  'X.x.x.X.X.x.x.X.': 1.2,
};

/** The brass of each bar of a phrase. */
export const hornPatterns: readonly {
  readonly weight: number;
  readonly bars: readonly (readonly KeyHit[])[];
}[] = [
  {
    weight: 3,
    bars: [
      [],
      [],
      [],
      [
        [11, 1, 0.3],
        [14, 2, 0.34],
      ],
    ],
  },
  {
    weight: 2,
    bars: [
      [],
      [
        [6, 1, 0.28],
        [14, 2, 0.3],
      ],
      [],
      [
        [6, 1, 0.28],
        [14, 2, 0.32],
      ],
    ],
  },
  {
    weight: 2,
    bars: [
      [
        [0, 2, 0.32],
        [3, 1, 0.26],
      ],
      [],
      [],
      [
        [10, 1, 0.28],
        [12, 1, 0.28],
        [14, 2, 0.32],
      ],
    ],
  },
];

/** The electric piano: start, length and level. */
export const keyboardPatterns: readonly BandPattern<KeyHit>[] = [
  {
    weight: 3,
    hits: [
      [0, 6, 0.26],
      [6, 4, 0.19],
      [10, 4, 0.21],
      [14, 4, 0.25],
    ],
  },
  {
    weight: 2,
    hits: [
      [0, 2, 0.25],
      [3, 1, 0.17],
      [6, 2, 0.21],
      [8, 2, 0.2],
      [11, 1, 0.17],
      [14, 4, 0.25],
    ],
  },
  {
    weight: 1.6,
    hits: [
      [0, 7, 0.24],
      [7, 1, 0.15],
      [8, 6, 0.21],
      [14, 4, 0.24],
    ],
  },
];

/** The basses: start, kind, level and length. */
export const dayBasses: readonly BandPattern<BassHit>[] = [
  {
    weight: 3,
    hits: [
      [0, 'R', 0.72, 3],
      [3, 'G', 0.3, 0.3],
      [4, 'O', 0.6, 1],
      [6, 'R', 0.62, 2],
      [8, 'R', 0.66, 1.5],
      [10, 'O', 0.58, 1],
      [11, 'G', 0.26, 0.3],
      [12, 'F', 0.56, 1.5],
      [14, 'N', 0.66, 2],
    ],
  },
  {
    weight: 2,
    hits: [
      [0, 'R', 0.72, 5],
      [6, 'R', 0.55, 1],
      [7, 'O', 0.55, 1],
      [10, 'F', 0.58, 2],
      [12, 'R', 0.6, 1],
      [13, 'G', 0.28, 0.3],
      [14, 'O', 0.55, 1],
      [15, 'A', 0.55, 1],
    ],
  },
  {
    weight: 1.6,
    hits: [
      [0, 'R', 0.7, 2],
      [2, 'O', 0.55, 1],
      [3, 'G', 0.25, 0.3],
      [4, 'R', 0.6, 1],
      [6, 'O', 0.55, 1],
      [8, 'R', 0.66, 2],
      [10, 'O', 0.55, 1],
      [11, 'G', 0.25, 0.3],
      [12, 'F', 0.58, 1],
      [14, 'N', 0.64, 2],
    ],
  },
];

export const nightBasses: readonly BandPattern<BassHit>[] = [
  {
    weight: 3,
    hits: [
      [0, 'R', 0.7, 1.6],
      [2, 'O', 0.55, 1.4],
      [4, 'R', 0.66, 1.6],
      [6, 'O', 0.55, 1.4],
      [8, 'R', 0.66, 1.6],
      [10, 'O', 0.55, 1.4],
      [12, 'R', 0.64, 1.6],
      [14, 'N', 0.62, 2],
    ],
  },
  {
    weight: 2,
    hits: [
      [0, 'R', 0.7, 1.6],
      [2, 'O', 0.55, 1],
      [3, 'O', 0.4, 0.8],
      [4, 'R', 0.66, 1.6],
      [6, 'O', 0.55, 1.4],
      [8, 'R', 0.66, 1.6],
      [10, 'O', 0.55, 1],
      [11, 'F', 0.45, 0.8],
      [12, 'R', 0.64, 1.6],
      [14, 'O', 0.55, 1],
      [15, 'A', 0.55, 1],
    ],
  },
];
