interface NamedScale {
  /** What songs store. */
  readonly id: string;
  readonly name: string;
  readonly group: string;
  /** Semitones above the tonic. */
  readonly steps: readonly number[];
}

export const pitchNames = [
  'C',
  'C#',
  'D',
  'D#',
  'E',
  'F',
  'F#',
  'G',
  'G#',
  'A',
  'A#',
  'B',
] as const;

export const namedScales: readonly NamedScale[] = [
  { id: 'major', name: 'Major', group: 'Diatonic', steps: [0, 2, 4, 5, 7, 9, 11] },
  { id: 'dorian', name: 'Dorian', group: 'Diatonic', steps: [0, 2, 3, 5, 7, 9, 10] },
  { id: 'phrygian', name: 'Phrygian', group: 'Diatonic', steps: [0, 1, 3, 5, 7, 8, 10] },
  { id: 'lydian', name: 'Lydian', group: 'Diatonic', steps: [0, 2, 4, 6, 7, 9, 11] },
  { id: 'mixolydian', name: 'Mixolydian', group: 'Diatonic', steps: [0, 2, 4, 5, 7, 9, 10] },
  { id: 'minor', name: 'Minor', group: 'Diatonic', steps: [0, 2, 3, 5, 7, 8, 10] },
  { id: 'locrian', name: 'Locrian', group: 'Diatonic', steps: [0, 1, 3, 5, 6, 8, 10] },
  { id: 'harmonicMinor', name: 'Harmonic Minor', group: 'Harmonic', steps: [0, 2, 3, 5, 7, 8, 11] },
  { id: 'locrianN6', name: 'Locrian ♮6', group: 'Harmonic', steps: [0, 1, 3, 5, 6, 9, 10] },
  { id: 'ionianAug', name: 'Ionian #5', group: 'Harmonic', steps: [0, 2, 4, 5, 8, 9, 11] },
  { id: 'ukrDorian', name: 'Ukrainian Dorian', group: 'Harmonic', steps: [0, 2, 3, 6, 7, 9, 10] },
  {
    id: 'phrygianDom',
    name: 'Phrygian Dominant',
    group: 'Harmonic',
    steps: [0, 1, 4, 5, 7, 8, 10],
  },
  { id: 'lydianS2', name: 'Lydian #2', group: 'Harmonic', steps: [0, 3, 4, 6, 7, 9, 11] },
  { id: 'ultralocrian', name: 'Ultralocrian', group: 'Harmonic', steps: [0, 1, 3, 4, 6, 8, 9] },
  { id: 'harmonicMajor', name: 'Harmonic Major', group: 'Harmonic', steps: [0, 2, 4, 5, 7, 8, 11] },
  { id: 'melodicMinor', name: 'Melodic Minor', group: 'Melodic', steps: [0, 2, 3, 5, 7, 9, 11] },
  { id: 'dorianB2', name: 'Dorian ♭2', group: 'Melodic', steps: [0, 1, 3, 5, 7, 9, 10] },
  { id: 'lydianAug', name: 'Lydian Augmented', group: 'Melodic', steps: [0, 2, 4, 6, 8, 9, 11] },
  { id: 'lydianDom', name: 'Lydian Dominant', group: 'Melodic', steps: [0, 2, 4, 6, 7, 9, 10] },
  { id: 'mixolydianB6', name: 'Mixolydian ♭6', group: 'Melodic', steps: [0, 2, 4, 5, 7, 8, 10] },
  { id: 'locrianN2', name: 'Locrian ♮2', group: 'Melodic', steps: [0, 2, 3, 5, 6, 8, 10] },
  { id: 'altered', name: 'Altered', group: 'Melodic', steps: [0, 1, 3, 4, 6, 8, 10] },
  { id: 'penta', name: 'Major Pentatonic', group: 'Pentatonic', steps: [0, 2, 4, 7, 9] },
  { id: 'minpenta', name: 'Minor Pentatonic', group: 'Pentatonic', steps: [0, 3, 5, 7, 10] },
  { id: 'egyptian', name: 'Egyptian', group: 'Pentatonic', steps: [0, 2, 5, 7, 10] },
  { id: 'manGong', name: 'Man Gong', group: 'Pentatonic', steps: [0, 3, 5, 8, 10] },
  { id: 'yo', name: 'Yo', group: 'Pentatonic', steps: [0, 2, 5, 7, 9] },
  { id: 'hirajoshi', name: 'Hirajoshi', group: 'Pentatonic', steps: [0, 2, 3, 7, 8] },
  { id: 'in', name: 'In', group: 'Pentatonic', steps: [0, 1, 5, 7, 8] },
  { id: 'insen', name: 'Insen', group: 'Pentatonic', steps: [0, 1, 5, 7, 10] },
  { id: 'iwato', name: 'Iwato', group: 'Pentatonic', steps: [0, 1, 5, 6, 10] },
  { id: 'kumoi', name: 'Kumoi', group: 'Pentatonic', steps: [0, 2, 3, 7, 9] },
  { id: 'pelog', name: 'Pelog', group: 'Pentatonic', steps: [0, 1, 3, 7, 8] },
  { id: 'blues', name: 'Blues', group: 'Six & Eight', steps: [0, 3, 5, 6, 7, 10] },
  { id: 'majorBlues', name: 'Major Blues', group: 'Six & Eight', steps: [0, 2, 3, 4, 7, 9] },
  { id: 'wholeTone', name: 'Whole Tone', group: 'Six & Eight', steps: [0, 2, 4, 6, 8, 10] },
  { id: 'augmented', name: 'Augmented', group: 'Six & Eight', steps: [0, 3, 4, 7, 8, 11] },
  { id: 'prometheus', name: 'Prometheus', group: 'Six & Eight', steps: [0, 2, 4, 6, 9, 10] },
  { id: 'tritone', name: 'Tritone', group: 'Six & Eight', steps: [0, 1, 4, 6, 7, 10] },
  { id: 'dimHW', name: 'Diminished (H-W)', group: 'Six & Eight', steps: [0, 1, 3, 4, 6, 7, 9, 10] },
  { id: 'dimWH', name: 'Diminished (W-H)', group: 'Six & Eight', steps: [0, 2, 3, 5, 6, 8, 9, 11] },
  {
    id: 'bebopDom',
    name: 'Bebop Dominant',
    group: 'Six & Eight',
    steps: [0, 2, 4, 5, 7, 9, 10, 11],
  },
  { id: 'bebopMajor', name: 'Bebop Major', group: 'Six & Eight', steps: [0, 2, 4, 5, 7, 8, 9, 11] },
  { id: 'doubleHarmonic', name: 'Double Harmonic', group: 'World', steps: [0, 1, 4, 5, 7, 8, 11] },
  { id: 'hungarianMinor', name: 'Hungarian Minor', group: 'World', steps: [0, 2, 3, 6, 7, 8, 11] },
  { id: 'hungarianMajor', name: 'Hungarian Major', group: 'World', steps: [0, 3, 4, 6, 7, 9, 10] },
  {
    id: 'neapolitanMinor',
    name: 'Neapolitan Minor',
    group: 'World',
    steps: [0, 1, 3, 5, 7, 8, 11],
  },
  {
    id: 'neapolitanMajor',
    name: 'Neapolitan Major',
    group: 'World',
    steps: [0, 1, 3, 5, 7, 9, 11],
  },
  { id: 'persian', name: 'Persian', group: 'World', steps: [0, 1, 4, 5, 6, 8, 11] },
  { id: 'enigmatic', name: 'Enigmatic', group: 'World', steps: [0, 1, 4, 6, 8, 10, 11] },
  {
    id: 'chromatic',
    name: 'Chromatic',
    group: 'All',
    steps: [0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11],
  },
];

/** The scales in which chords are simple triads with a colour, and the family whose steps they stand on. */
export const simpleScales: Readonly<Partial<Record<string, keyof typeof simpleScaleSteps>>> = {
  penta: 'major',
  major: 'major',
  minpenta: 'minor',
  minor: 'minor',
  dorian: 'dorian',
  lydian: 'lydian',
};

export const simpleScaleSteps = {
  major: [0, 2, 4, 5, 7, 9, 11],
  minor: [0, 2, 3, 5, 7, 8, 10],
  dorian: [0, 2, 3, 5, 7, 9, 10],
  lydian: [0, 2, 4, 6, 7, 9, 11],
} as const;

/** The key to which a song may move from a scale: the other scale, and the semitones added to the root. */
export const relativeKeys: Readonly<
  Partial<Record<string, { readonly scale: string; readonly up: number }>>
> = {
  major: { scale: 'minor', up: 9 },
  minor: { scale: 'major', up: 3 },
  penta: { scale: 'minpenta', up: 9 },
  minpenta: { scale: 'penta', up: 3 },
  dorian: { scale: 'major', up: 10 },
  lydian: { scale: 'major', up: 7 },
};
