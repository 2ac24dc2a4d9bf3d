import type { Weights } from './weights';

/** Scale degrees, 0 for the tonic, one a bar. */
export interface NamedProgression {
  readonly name: string;
  readonly degrees: readonly number[];
  readonly w: number;
}

export interface ProgressionForms {
  readonly major: readonly NamedProgression[];
  readonly minor: readonly NamedProgression[];
}

/** How roots move: the weights of the 12 rising intervals, of coming home, and of the pull of a cadence. */
export interface RootMotion {
  readonly root: readonly number[];
  readonly home: number;
  readonly pull: number;
}

export interface ProgressionRules {
  readonly forms?: ProgressionForms;
  /** How often a named form is taken, if there are some. */
  readonly formP: number;
  readonly motion?: Partial<RootMotion>;
  /** The chord before the return home. */
  readonly end: 'V' | 'IV' | 'none';
  /** How often a chord is held for another bar. */
  readonly hold: number;
}

export const usualRootMotion: RootMotion = {
  root: [0.25, 0.7, 1.3, 1.1, 1.1, 2.6, 0.5, 1.5, 1.1, 1.1, 1.3, 0.8],
  home: 1.6,
  pull: 2,
};

export const usualProgressionRules: ProgressionRules = { formP: 0, end: 'V', hold: 0.3 };

/** For the simple scales; the dorian and the lydian one have none. */
export const namedProgressions: ProgressionForms = {
  major: [
    { name: '왕도 진행', degrees: [3, 4, 2, 5], w: 3 },
    { name: '왕도 진행 8', degrees: [3, 4, 2, 5, 1, 4, 0, 0], w: 1.5 },
    { name: '고무로 진행', degrees: [5, 3, 4, 0], w: 2 },
    { name: '캐논 진행', degrees: [0, 4, 5, 2, 3, 0, 3, 4], w: 1.5 },
    { name: 'I–V–vi–IV', degrees: [0, 4, 5, 3], w: 2 },
    { name: 'vi–IV–I–V', degrees: [5, 3, 0, 4], w: 1.5 },
  ],
  minor: [
    { name: '왕도 진행(단조)', degrees: [5, 6, 4, 0], w: 3 },
    { name: '안달루시아', degrees: [0, 6, 5, 4], w: 2 },
    { name: 'i–VI–III–VII', degrees: [0, 5, 2, 6], w: 2 },
    { name: '5도권', degrees: [3, 6, 2, 5, 1, 4, 0, 0], w: 1.5 },
    { name: 'VI–VII–i', degrees: [5, 6, 0, 0], w: 1.5 },
  ],
};

/** The weights of the next degree, by the current one. */
const usualDegreeMoves: readonly Weights<number>[] = [
  { 1: 2, 2: 1, 3: 3, 4: 3, 5: 3 },
  { 3: 1, 4: 5, 6: 1 },
  { 3: 2, 5: 3 },
  { 0: 3, 1: 2, 4: 3, 5: 1 },
  { 0: 5, 3: 1, 5: 2 },
  { 1: 3, 2: 1, 3: 3, 4: 2 },
  { 0: 4, 2: 1 },
];

const lydianDegreeMoves: readonly Weights<number>[] = [
  { 1: 5, 4: 2, 5: 2, 6: 0.5 },
  { 0: 5, 4: 1, 5: 1 },
  { 0: 2, 1: 2 },
  { 0: 1 },
  { 0: 3, 1: 2 },
  { 0: 2, 1: 3, 4: 1 },
  { 0: 3, 1: 1 },
];

/** For walks through the degrees of a simple scale. */
export const degreeMoves = (scale: string): readonly Weights<number>[] =>
  scale === 'lydian' ? lydianDegreeMoves : usualDegreeMoves;
