import type { ChordWeights } from './chord-types';
import type { ProgressionRules } from './named-progressions';
import type { Range } from './weights';

export type StyleId = 'dream' | 'jazz' | 'kaiwai' | 'city' | 'bossa' | 'none';

/** How often chords are coloured, and how; what is missing has a usual value. */
export interface JazzColours {
  /** Dominants that lead on to the next chord, and ninths. */
  readonly dom?: number;
  readonly ext?: number;
  /** On the tonic: a minor sixth chord, whether it may be a minor ninth, and a major sixth. */
  readonly m6?: number;
  readonly m9?: boolean;
  readonly six?: number;
  /** In place of a dominant: a suspended one, and the one a tritone away. */
  readonly sus?: number;
  readonly tri?: number;
  /** Before or on the second degree: its own dominant, and a diminished chord that leads to it. */
  readonly two7?: number;
  readonly pdim?: number;
}

/** How a song treats the repeats of its progression. */
export type RepeatMode = 'same' | 'deco' | 'solo';

/** How far each of four units is moved, in units: eighths or sixteenths. */
export interface Lilt {
  readonly grid: 8 | 16;
  readonly at: readonly number[];
}

export interface MusicStyle {
  readonly id: StyleId;
  readonly name: string;
  readonly swing: Range;
  readonly kick: number;
  /** How often a song without a band gets a melody. */
  readonly melodyP?: number;
  readonly vary?: RepeatMode;
  readonly swingGrid: 8 | 16;
  readonly kit?: '808' | '80';
  /** Two chords a bar. */
  readonly halfHarm?: boolean;
  readonly lilt?: Lilt;
  readonly jazz?: JazzColours;
  readonly harm?: ChordWeights;
  readonly prog?: ProgressionRules;
}

const fallingFifths = [0.2, 0.9, 0.9, 0.7, 0.7, 3, 0.5, 1.2, 0.7, 0.9, 1, 0.6];

export const musicStyles: readonly MusicStyle[] = [
  { id: 'dream', name: 'Dream', swing: [0, 0], kick: 1, melodyP: 0.3, swingGrid: 16 },
  {
    id: 'jazz',
    name: 'Jazz',
    swing: [0.8, 1],
    kick: 1,
    vary: 'solo',
    swingGrid: 8,
    jazz: { dom: 0.7, ext: 0.5 },
    harm: {
      size: { 2: 0.02, 3: 0.6, 4: 4, 5: 2 },
      noThird: 0.2,
      noFifth: 1,
      sev: 3,
      ext: 1.4,
      alt: 0.4,
      quart: 0.2,
      odd: 0.02,
      diss: 0.8,
      tens: 0.5,
    },
    prog: {
      formP: 0.8,
      end: 'V',
      hold: 0.1,
      motion: { root: fallingFifths, pull: 2.5 },
      forms: {
        major: [
          { name: 'I–vi–ii–V', degrees: [0, 5, 1, 4], w: 3 },
          { name: 'ii–V–I–I', degrees: [1, 4, 0, 0], w: 2.5 },
          { name: 'iii–vi–ii–V', degrees: [2, 5, 1, 4], w: 2 },
          { name: 'I–I–ii–V', degrees: [0, 0, 1, 4], w: 1.5 },
          { name: 'I–IV–iii–vi', degrees: [0, 3, 2, 5], w: 1.5 },
          { name: 'ii–V–iii–vi', degrees: [1, 4, 2, 5], w: 1.5 },
        ],
        minor: [
          { name: 'i–iv–V–i', degrees: [0, 3, 4, 0], w: 2.5 },
          { name: 'ii°–V–i–i', degrees: [1, 4, 0, 0], w: 2.5 },
          { name: 'i–VI–ii°–V', degrees: [0, 5, 1, 4], w: 2 },
          { name: 'iv–VII–III–VI', degrees: [3, 6, 2, 5], w: 2 },
          { name: 'i–i–iv–V', degrees: [0, 0, 3, 4], w: 1.5 },
        ],
      },
    },
  },
  {
    id: 'kaiwai',
    name: 'Kaiwai',
    swing: [0, 0.05],
    kick: 1,
    swingGrid: 16,
    kit: '808',
    halfHarm: true,
    jazz: { dom: 0.85, ext: 0.8, m6: 0.08, m9: true },
    harm: {
      size: { 2: 0.02, 3: 0.5, 4: 4, 5: 2 },
      noThird: 0.15,
      noFifth: 1,
      sev: 3,
      ext: 1.6,
      alt: 0.5,
      quart: 0.3,
      odd: 0.02,
      diss: 0.8,
      tens: 0.6,
    },
    prog: {
      formP: 0.85,
      end: 'V',
      hold: 0.1,
      motion: { root: fallingFifths, pull: 2 },
      forms: {
        major: [
          { name: 'IV–III7–vi–I7', degrees: [3, 2, 5, 0, 3, 2, 5, 5], w: 3 },
          { name: 'IV–V–iii–vi', degrees: [3, 4, 2, 5, 3, 4, 0, 0], w: 2.5 },
          { name: 'I–V–vi–iii–IV–I–IV–V', degrees: [0, 4, 5, 2, 3, 0, 3, 4], w: 2 },
          { name: 'ii–V–iii–vi', degrees: [1, 4, 2, 5, 1, 4, 0, 0], w: 1.2 },
        ],
        minor: [
          { name: 'i–VII–VI–V', degrees: [0, 6, 5, 4, 0, 6, 5, 4], w: 3 },
          { name: 'i–v–VI–III–iv–i–iv–V', degrees: [0, 4, 5, 2, 3, 0, 3, 4], w: 2.5 },
          { name: 'VI–V–i–i–VII–III–VI–V', degrees: [5, 4, 0, 0, 6, 2, 5, 4], w: 2.5 },
          { name: 'i–iv–VII–III–VI–ii°–V–i', degrees: [0, 3, 6, 2, 5, 1, 4, 0], w: 1.5 },
        ],
      },
    },
  },
  {
    id: 'city',
    name: 'City Pop',
    swing: [0, 0.06],
    kick: 1,
    swingGrid: 16,
    kit: '80',
    halfHarm: true,
    jazz: { dom: 0.75, ext: 0.75, m6: 0.05, m9: true, six: 0.12, sus: 0.5 },
    harm: {
      size: { 2: 0.02, 3: 0.4, 4: 4, 5: 2.4 },
      noThird: 0.15,
      noFifth: 1,
      sev: 3,
      ext: 1.8,
      alt: 0.3,
      quart: 0.3,
      odd: 0.02,
      diss: 0.6,
      tens: 0.5,
    },
    prog: {
      formP: 0.9,
      end: 'V',
      hold: 0.08,
      motion: { root: fallingFifths, pull: 2 },
      forms: {
        major: [
          { name: 'IV–V–iii–vi', degrees: [3, 4, 2, 5, 3, 4, 0, 0], w: 3 },
          { name: 'IV–III7–vi–ii–V', degrees: [3, 3, 2, 2, 5, 5, 1, 4], w: 2.5 },
          { name: 'ii–V–I–vi', degrees: [1, 4, 0, 0, 1, 4, 0, 5], w: 2 },
          { name: 'IV–iii–ii–I', degrees: [3, 2, 1, 0, 3, 2, 1, 4], w: 1.8 },
          { name: 'I–vi–ii–V', degrees: [0, 0, 5, 5, 1, 1, 4, 4], w: 1.5 },
        ],
        minor: [
          { name: 'VI–V–i', degrees: [5, 5, 4, 4, 0, 0, 0, 0], w: 2.5 },
          { name: 'iv–v–i', degrees: [3, 3, 4, 4, 0, 0, 0, 0], w: 2 },
          { name: 'i–iv', degrees: [0, 0, 3, 3, 0, 0, 3, 4], w: 2 },
          { name: 'VI–VII–v–i', degrees: [5, 5, 6, 6, 4, 4, 0, 0], w: 1.5 },
        ],
      },
    },
  },
  {
    id: 'bossa',
    name: 'Bossa Nova',
    swing: [0, 0.04],
    kick: 1,
    swingGrid: 16,
    lilt: { grid: 8, at: [0, 0, -0.08, -0.13] },
    jazz: { dom: 0.7, ext: 0.85, m6: 0.2, m9: true, six: 0.4, tri: 0.45, two7: 0.35, pdim: 0.3 },
    harm: {
      size: { 2: 0.02, 3: 0.4, 4: 4, 5: 2.6 },
      noThird: 0.15,
      noFifth: 1,
      sev: 3,
      ext: 2,
      alt: 0.4,
      quart: 0.2,
      odd: 0.02,
      diss: 0.6,
      tens: 0.5,
    },
    prog: {
      formP: 0.9,
      end: 'V',
      hold: 0.12,
      motion: { root: fallingFifths, pull: 2.3 },
      forms: {
        major: [
          { name: 'I–I–ii–V', degrees: [0, 0, 1, 4], w: 2.6 },
          { name: 'I–vi–ii–V', degrees: [0, 5, 1, 4], w: 2.4 },
          { name: 'ii–V–I–I', degrees: [1, 4, 0, 0], w: 2.2 },
          { name: 'iii–vi–ii–V', degrees: [2, 5, 1, 4], w: 1.8 },
          { name: 'IV–iii–ii–V', degrees: [3, 2, 1, 4], w: 1.5 },
          { name: 'I–IV–iii–vi', degrees: [0, 3, 2, 5], w: 1.2 },
        ],
        minor: [
          { name: 'i–ii°–V–i', degrees: [0, 1, 4, 0], w: 2.6 },
          { name: 'i–iv–VII–III', degrees: [0, 3, 6, 2], w: 2.2 },
          { name: 'i–VI–ii°–V', degrees: [0, 5, 1, 4], w: 2 },
          { name: 'iv–V–i–i', degrees: [3, 4, 0, 0], w: 1.6 },
          { name: 'i–i–iv–V', degrees: [0, 0, 3, 4], w: 1.4 },
        ],
      },
    },
  },
];

/** What a song follows whose style was left open. */
export const openStyle: MusicStyle = {
  id: 'none',
  name: '스타일 없음',
  swing: [0, 0.3],
  kick: 1,
  swingGrid: 16,
  prog: {
    formP: 0,
    end: 'none',
    hold: 0.3,
    motion: { root: [1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1], home: 1, pull: 1 },
  },
};

/** Those that a person can choose from. */
export const offeredStyles: readonly MusicStyle[] = [...musicStyles, openStyle];

export const styleById = (id: string): MusicStyle | undefined =>
  offeredStyles.find((style) => style.id === id);
