export interface ChordType {
  readonly id: string;
  /** Follows the root's name. */
  readonly suffix: string;
  /** Semitones above the root; 14 is the ninth. */
  readonly intervals: readonly number[];
}

export const chordTypes: readonly ChordType[] = [
  { id: 'M', suffix: '', intervals: [0, 4, 7] },
  { id: 'm', suffix: 'm', intervals: [0, 3, 7] },
  { id: 'dim', suffix: '°', intervals: [0, 3, 6] },
  { id: 'aug', suffix: '+', intervals: [0, 4, 8] },
  { id: 'sus4', suffix: 'sus4', intervals: [0, 5, 7] },
  { id: 'sus2', suffix: 'sus2', intervals: [0, 2, 7] },
  { id: 'b5', suffix: '(♭5)', intervals: [0, 4, 6] },
  { id: 'q', suffix: '(4)', intervals: [0, 5, 10] },
  { id: '5', suffix: '5', intervals: [0, 7] },
  { id: '7', suffix: '7', intervals: [0, 4, 7, 10] },
  { id: 'maj7', suffix: 'maj7', intervals: [0, 4, 7, 11] },
  { id: 'm7', suffix: 'm7', intervals: [0, 3, 7, 10] },
  { id: 'mM7', suffix: 'm(maj7)', intervals: [0, 3, 7, 11] },
  { id: 'm7b5', suffix: 'ø', intervals: [0, 3, 6, 10] },
  { id: 'dim7', suffix: '°7', intervals: [0, 3, 6, 9] },
  { id: 'augM7', suffix: '+maj7', intervals: [0, 4, 8, 11] },
  { id: '7sus4', suffix: '7sus4', intervals: [0, 5, 7, 10] },
  { id: '6', suffix: '6', intervals: [0, 4, 7, 9] },
  { id: 'm6', suffix: 'm6', intervals: [0, 3, 7, 9] },
  { id: 'add9', suffix: 'add9', intervals: [0, 4, 7, 14] },
  { id: 'madd9', suffix: 'madd9', intervals: [0, 3, 7, 14] },
  { id: 'q4', suffix: '(4+4)', intervals: [0, 5, 10, 15] },
  { id: '7no5', suffix: '7(no5)', intervals: [0, 4, 10] },
  { id: 'm7no5', suffix: 'm7(no5)', intervals: [0, 3, 10] },
  { id: 'maj7no5', suffix: 'maj7(no5)', intervals: [0, 4, 11] },
  { id: '9', suffix: '9', intervals: [0, 4, 7, 10, 14] },
  { id: 'maj9', suffix: 'maj9', intervals: [0, 4, 7, 11, 14] },
  { id: 'm9', suffix: 'm9', intervals: [0, 3, 7, 10, 14] },
  { id: '69', suffix: '6/9', intervals: [0, 4, 7, 9, 14] },
  { id: '7b9', suffix: '7♭9', intervals: [0, 4, 7, 10, 13] },
  { id: '7s9', suffix: '7♯9', intervals: [0, 4, 7, 10, 15] },
  { id: 'm11', suffix: 'm11', intervals: [0, 3, 7, 10, 17] },
  { id: 'maj7s11', suffix: 'maj7♯11', intervals: [0, 4, 7, 11, 18] },
];

/** How likely a song's chords are, by their size, by what they lack and by what they add. */
export interface ChordWeights {
  readonly size: Readonly<Partial<Record<number, number>>>;
  readonly noThird: number;
  readonly noFifth: number;
  /** For each seventh, each ninth, eleventh or thirteenth, and each altered one. */
  readonly sev: number;
  readonly ext: number;
  readonly alt: number;
  /** For chords of stacked fourths, and for those without a name. */
  readonly quart: number;
  readonly odd: number;
  /** How much dissonance counts, and how far tension forgives it. */
  readonly diss: number;
  readonly tens: number;
}

export const usualChordWeights: ChordWeights = {
  size: { 2: 0.1, 3: 4, 4: 1.5, 5: 0.4 },
  noThird: 0.35,
  noFifth: 0.4,
  sev: 0.8,
  ext: 0.6,
  alt: 0.25,
  quart: 0.5,
  odd: 0.1,
  diss: 1,
  tens: 0.4,
};

export const evenChordWeights: ChordWeights = {
  size: { 2: 1, 3: 1, 4: 1, 5: 1 },
  noThird: 1,
  noFifth: 1,
  sev: 1,
  ext: 1,
  alt: 1,
  quart: 1,
  odd: 1,
  diss: 0,
  tens: 0,
};
