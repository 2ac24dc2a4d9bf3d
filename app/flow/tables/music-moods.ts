import { evenChordWeights, type ChordWeights } from './chord-types';
import { drumStyleNames, type DrumStyle } from './drum-names';
import { basicEffects, type EffectId } from './effect-names';
import {
  bassInstrumentNames,
  pickableInstruments,
  type BassInstrument,
  type PickedInstrument,
} from './instrument-names';
import type { JazzColours, StyleId } from './music-styles';
import type { ProgressionForms } from './named-progressions';
import type { MeterName } from './song-meters';
import type { Range, Weights } from './weights';

/** How the bass line plays: a rhythm, each change of chord, the key's root, or not at all. */
export type BassMode = 'pattern' | 'changes' | 'pedal' | 'rest';

/** One change that a new song may get beside what its mood draws. */
export const quirkNames = [
  'revPiano',
  'musicBoxDrop',
  'raindrop',
  'five',
  'grainOne',
  'crushOne',
  'tapeSag',
] as const;

export type Quirk = (typeof quirkNames)[number];

export type DuetMode = 'counter' | 'trade';

/** The weights of the bossa's drum parts, by group, and how often only one lane plays in thin sections. */
export interface BossaDrumParts {
  readonly tk?: Weights;
  readonly rim?: Weights;
  readonly kick?: Weights;
  readonly foot?: Weights;
  readonly turn?: Weights;
  readonly thin?: number;
}

interface MoodEnsemble {
  readonly lead: Weights<PickedInstrument>;
  /** The bands of `accompaniments` that may play beside the lead. */
  readonly acc: Weights;
  readonly meters: Weights<MeterName>;
  readonly feel: string;
  /** False where the band has a composed bass. */
  readonly bass?: boolean;
  readonly duet?: DuetMode;
}

export interface MusicMood {
  readonly name: string;
  readonly style: StyleId;
  /** How often it is drawn among the moods of its style. */
  readonly weight: number;
  /** The instruments of new nodes. */
  readonly pal: Weights<PickedInstrument>;
  readonly chips?: Weights<'square' | 'tri' | 'noise'>;
  /** The kinds of grain that its nodes prefer. */
  readonly kinds?: readonly number[];
  readonly bass: Weights<BassInstrument>;
  readonly bassModes: Weights<BassMode>;
  readonly bpm: Range;
  /** 4/4 if missing. Where there is a band, the meters of `song` count. */
  readonly meters?: Weights<MeterName>;
  /** Without it, a scale is made by chance. */
  readonly scales?: Weights;
  readonly slowHarm?: boolean;
  /** Two chords a bar, whatever the style says. */
  readonly halfHarm?: boolean;
  /** How often there are drums, and in which style. */
  readonly drums: readonly [chance: number, styles?: Weights<DrumStyle>];
  readonly dparts?: BossaDrumParts;
  readonly swing?: Range;
  /** Factors of the number of nodes that the person asked for. */
  readonly count: Range;
  /** The share of steps that sound. */
  readonly dens: Range;
  readonly divs: Weights<number>;
  readonly lens: readonly number[];
  readonly fx: readonly EffectId[];
  /** How often a node has no effect, and how often it plays backwards. */
  readonly noFx: number;
  readonly revP?: number;
  /** How many there are for each node. */
  readonly links: number;
  readonly tex: {
    readonly tape?: Range;
    readonly hiss?: readonly [chance: number, low: number, high: number];
    readonly bit?: readonly [chance: number, low: number, high: number];
  };
  /** How far the number of sounding nodes comes and goes. */
  readonly sway: Range;
  /** The part of the board, from top to bottom, where new nodes stand. */
  readonly yTop?: number;
  readonly ySpan?: number;
  readonly quirks: readonly Quirk[];
  readonly quirkP: number;
  /** How often a quiet grain is added at the top. */
  readonly dust?: number;
  readonly jazz?: JazzColours;
  readonly harm?: ChordWeights;
  readonly prog?: { readonly forms: ProgressionForms };
  readonly song?: MoodEnsemble;
  /** How often a square or triangle node plays arpeggios. */
  readonly arpP?: number;
  /** A factor for moods whose songs come out louder than the others; 1 if missing. */
  readonly level?: number;
}

export const musicMoods: readonly MusicMood[] = [
  {
    name: 'Drift',
    style: 'dream',
    weight: 3,
    pal: { flow: 2.5, piano: 2.5, pad: 2, box: 0.5, mallet: 0.3, bowl: 0.6, flute: 0.4 },
    bass: { drone: 3, piano: 1 },
    bassModes: { pedal: 3, changes: 2, rest: 1 },
    bpm: [60, 76],
    scales: { lydian: 3, major: 2, penta: 1.5 },
    slowHarm: true,
    drums: [0],
    count: [0.5, 0.8],
    dens: [0.12, 0.3],
    divs: { 4: 3, 8: 3, 16: 1 },
    lens: [8, 16, 16],
    fx: ['reverb', 'delay'],
    noFx: 0.35,
    links: 0.3,
    tex: { tape: [0, 0.2], hiss: [0.25, 0, 0.15] },
    sway: [0.4, 0.8],
    quirks: ['revPiano', 'musicBoxDrop', 'five'],
    quirkP: 0.6,
    dust: 0.3,
  },
  {
    name: 'Dawn',
    style: 'dream',
    weight: 2.5,
    pal: { box: 3, mallet: 2.5, piano: 1.5, pluck: 1, flow: 0.6, flute: 1.2, ep: 0.5, bell: 1 },
    bass: { string: 2, mallet: 1.5, piano: 1 },
    bassModes: { pattern: 2, changes: 2 },
    bpm: [80, 96],
    scales: { penta: 3, major: 2.5, lydian: 0.8 },
    drums: [0.25, { sparse: 2, motif: 1 }],
    count: [0.6, 1],
    dens: [0.2, 0.4],
    divs: { 4: 1, 8: 3, 16: 2 },
    lens: [8, 8, 12, 16, 16],
    fx: ['delay', 'reverb'],
    noFx: 0.5,
    links: 0.5,
    tex: {},
    sway: [0.3, 0.6],
    quirks: ['five', 'musicBoxDrop', 'grainOne'],
    quirkP: 0.5,
    dust: 0.3,
  },
  {
    name: 'Rain',
    style: 'dream',
    weight: 2,
    pal: { glitch: 2.5, piano: 1.5, ep: 1.5, flow: 1, box: 0.5, pad: 0.6 },
    kinds: [0, 1, 8, 10],
    bass: { piano: 2, drone: 1, string: 1 },
    bassModes: { changes: 3, pedal: 1 },
    bpm: [70, 88],
    scales: { minpenta: 2.5, dorian: 2, penta: 1 },
    drums: [0.35, { sparse: 2, motif: 1 }],
    count: [0.6, 1],
    dens: [0.15, 0.35],
    divs: { 4: 1, 8: 2, 16: 3 },
    lens: [8, 12, 16, 16],
    fx: ['reverb', 'delay', 'lpf'],
    noFx: 0.4,
    links: 0.5,
    tex: { tape: [0.05, 0.2], hiss: [0.6, 0.08, 0.2] },
    sway: [0.4, 0.8],
    quirks: ['raindrop', 'revPiano', 'musicBoxDrop'],
    quirkP: 0.6,
  },
  {
    name: 'Hearth',
    style: 'dream',
    weight: 2,
    level: 0.7,
    pal: { pluck: 3, mallet: 1.5, ep: 2, piano: 0.8, flow: 0.5 },
    bass: { string: 3, mallet: 1 },
    bassModes: { pattern: 3, changes: 1 },
    bpm: [84, 100],
    scales: { major: 2.5, penta: 2, dorian: 1.5 },
    drums: [0.55, { motif: 2, sparse: 2, back: 1 }],
    count: [0.6, 1],
    dens: [0.25, 0.45],
    divs: { 4: 1, 8: 3, 16: 3 },
    lens: [8, 8, 12, 16, 16],
    fx: ['reverb', 'delay'],
    noFx: 0.55,
    links: 0.6,
    tex: { tape: [0.15, 0.35], hiss: [0.4, 0.05, 0.15] },
    sway: [0.3, 0.6],
    quirks: ['five', 'revPiano', 'grainOne'],
    quirkP: 0.5,
    dust: 0.35,
  },
  {
    name: 'Deep',
    style: 'dream',
    weight: 1.2,
    pal: { flow: 2.5, pad: 2, piano: 1, chip: 0.8, bowl: 1 },
    chips: { tri: 1 },
    bass: { drone: 3 },
    bassModes: { pedal: 3, changes: 1 },
    bpm: [56, 70],
    scales: { minor: 2, minpenta: 2, dorian: 1 },
    slowHarm: true,
    drums: [0],
    count: [0.4, 0.7],
    dens: [0.1, 0.25],
    divs: { 2: 1, 4: 3, 8: 2 },
    lens: [8, 16, 16],
    fx: ['reverb', 'delay', 'lpf'],
    noFx: 0.2,
    links: 0.4,
    tex: { tape: [0.1, 0.3], hiss: [0.3, 0.05, 0.15] },
    sway: [0.5, 0.9],
    yTop: 0.2,
    ySpan: 0.72,
    quirks: ['revPiano', 'grainOne'],
    quirkP: 0.5,
    dust: 0.25,
  },
  {
    name: 'Tape',
    style: 'dream',
    weight: 1.5,
    pal: { piano: 2.5, ep: 1.5, box: 2, flow: 1.2, pluck: 0.8 },
    bass: { piano: 2, drone: 1 },
    bassModes: { changes: 2, pedal: 1, pattern: 1 },
    bpm: [66, 90],
    scales: { major: 2, penta: 2, dorian: 1, minor: 1 },
    drums: [0.2, { sparse: 1 }],
    count: [0.5, 0.9],
    dens: [0.15, 0.35],
    divs: { 4: 2, 8: 3, 16: 1 },
    lens: [8, 12, 16, 16],
    fx: ['reverb', 'delay', 'lpf'],
    noFx: 0.4,
    revP: 0.25,
    links: 0.5,
    tex: { tape: [0.6, 0.9], hiss: [0.8, 0.15, 0.35], bit: [0.15, 0.1, 0.3] },
    sway: [0.3, 0.7],
    quirks: ['revPiano', 'tapeSag'],
    quirkP: 0.6,
    dust: 0.2,
  },
  {
    name: 'Swing Club',
    style: 'jazz',
    weight: 3,
    pal: { vibes: 1, guitar: 0.6 },
    bass: { string: 1 },
    bassModes: { pattern: 1 },
    bpm: [118, 158],
    scales: { major: 3, minor: 0.8, dorian: 0.5 },
    drums: [1, { swing: 1 }],
    swing: [0.85, 1],
    count: [0.04, 0.1],
    dens: [0.15, 0.3],
    divs: { 8: 1 },
    lens: [8, 16],
    fx: ['reverb'],
    noFx: 0.4,
    links: 0,
    tex: {},
    sway: [0.3, 0.5],
    quirks: [],
    quirkP: 0,
    song: {
      lead: { sax: 2.5, trumpet: 1.5, clarinet: 1 },
      acc: { comp: 1 },
      meters: { '4/4': 1 },
      feel: 'swing',
      bass: false,
    },
  },
  {
    name: 'Big Band',
    style: 'jazz',
    weight: 2,
    pal: { vibes: 0.6 },
    bass: { string: 1 },
    bassModes: { pattern: 1 },
    bpm: [156, 196],
    scales: { major: 3, mixolydian: 0.6, minor: 0.6 },
    drums: [1, { swing: 1 }],
    swing: [0.8, 1],
    count: [0.03, 0.08],
    dens: [0.15, 0.3],
    divs: { 8: 1 },
    lens: [8, 16],
    fx: ['reverb'],
    noFx: 0.5,
    links: 0,
    tex: {},
    sway: [0.2, 0.4],
    quirks: [],
    quirkP: 0,
    jazz: { dom: 0.8, ext: 0.6 },
    song: {
      lead: { trumpet: 2, clarinet: 1.5, sax: 1 },
      acc: { big: 1 },
      meters: { '4/4': 1 },
      feel: 'swing',
      bass: false,
    },
  },
  {
    name: 'Brush Ballad',
    style: 'jazz',
    weight: 2,
    pal: { vibes: 0.8, piano: 0.5 },
    bass: { string: 1 },
    bassModes: { changes: 1 },
    bpm: [62, 80],
    scales: { major: 3, minor: 1 },
    drums: [1, { brush: 1 }],
    swing: [0.9, 1.05],
    count: [0.04, 0.1],
    dens: [0.1, 0.2],
    divs: { 4: 1, 8: 1 },
    lens: [8, 16],
    fx: ['reverb'],
    noFx: 0.3,
    links: 0,
    tex: {},
    sway: [0.4, 0.7],
    quirks: [],
    quirkP: 0,
    jazz: { dom: 0.6, ext: 0.8 },
    song: {
      lead: { sax: 2, vibes: 1.5, trumpet: 0.6 },
      acc: { jballad: 1 },
      meters: { '4/4': 1 },
      feel: 'lyric',
      bass: false,
      duet: 'counter',
    },
  },
  {
    name: 'Manouche',
    style: 'jazz',
    weight: 1.8,
    pal: { guitar: 0.6 },
    bass: { string: 1 },
    bassModes: { pattern: 1 },
    bpm: [168, 208],
    scales: { harmonicMinor: 2.5, minor: 1.5, major: 1 },
    drums: [0],
    swing: [0.6, 0.85],
    count: [0.03, 0.08],
    dens: [0.15, 0.3],
    divs: { 8: 1 },
    lens: [8, 16],
    fx: ['reverb'],
    noFx: 0.5,
    links: 0,
    tex: {},
    sway: [0.2, 0.4],
    quirks: [],
    quirkP: 0,
    jazz: { dom: 0.75, ext: 0.3 },
    song: {
      lead: { violin: 2, guitar: 1.5, clarinet: 1 },
      acc: { pompe: 1 },
      meters: { '4/4': 1 },
      feel: 'swing',
      bass: false,
      duet: 'trade',
    },
    prog: {
      forms: {
        major: [
          { name: 'I–vi–ii–V', degrees: [0, 5, 1, 4], w: 2 },
          { name: 'ii–V–I–I', degrees: [1, 4, 0, 0], w: 2 },
        ],
        minor: [
          { name: 'i–iv–V–i', degrees: [0, 3, 4, 0], w: 3 },
          { name: 'ii°–V–i–i', degrees: [1, 4, 0, 0], w: 2.5 },
          { name: 'i–i–iv–V', degrees: [0, 0, 3, 4], w: 2 },
          { name: 'i–VI–ii°–V', degrees: [0, 5, 1, 4], w: 1.5 },
        ],
      },
    },
  },
  {
    name: 'Haze',
    style: 'kaiwai',
    weight: 3,
    pal: { sawsyn: 1, ep: 1, bell: 0.6 },
    bass: { sawb: 1 },
    bassModes: { pattern: 1 },
    bpm: [130, 142],
    scales: { minor: 3, dorian: 1.2, harmonicMinor: 0.5, major: 1 },
    drums: [1, { kaiwai: 1 }],
    count: [0.03, 0.08],
    dens: [0.12, 0.25],
    divs: { 8: 1 },
    lens: [8, 16],
    fx: ['reverb', 'delay'],
    noFx: 0.3,
    links: 0,
    tex: { tape: [0.05, 0.18] },
    sway: [0.2, 0.4],
    quirks: [],
    quirkP: 0,
    song: {
      lead: { vibsyn: 3, sawsyn: 1, ep: 0.5 },
      acc: { kaiwai: 1 },
      meters: { '4/4': 1 },
      feel: 'kaiwai',
      bass: false,
      duet: 'counter',
    },
  },
  {
    name: 'Coast',
    style: 'city',
    weight: 3,
    pal: { dx: 1, cut: 0.6, bell: 0.3 },
    bass: { slap: 1 },
    bassModes: { pattern: 1 },
    bpm: [112, 128],
    scales: { major: 3, mixolydian: 0.4, minor: 0.5 },
    drums: [1, { sixteen: 3, disco: 0.5 }],
    count: [0.03, 0.07],
    dens: [0.12, 0.25],
    divs: { 8: 1, 16: 0.5 },
    lens: [8, 16],
    fx: ['reverb', 'delay'],
    noFx: 0.3,
    links: 0,
    tex: { tape: [0.03, 0.1] },
    sway: [0, 0],
    quirks: [],
    quirkP: 0,
    song: {
      lead: { sax: 2.2, slead: 1.4, dx: 0.8 },
      acc: { coast: 1 },
      meters: { '4/4': 1 },
      feel: 'city',
      bass: false,
      duet: 'trade',
    },
  },
  {
    name: 'Midnight',
    style: 'city',
    weight: 2.5,
    pal: { dx: 1, strings: 0.6 },
    bass: { finger: 1 },
    bassModes: { pattern: 1 },
    bpm: [100, 112],
    scales: { minor: 2, dorian: 2.2 },
    halfHarm: false,
    drums: [1, { disco: 3, sixteen: 1 }],
    count: [0.03, 0.07],
    dens: [0.12, 0.25],
    divs: { 8: 1, 16: 0.5 },
    lens: [8, 16],
    fx: ['reverb', 'delay'],
    noFx: 0.3,
    links: 0,
    tex: { tape: [0.04, 0.12] },
    sway: [0, 0],
    quirks: [],
    quirkP: 0,
    song: {
      lead: { sax: 1.6, slead: 1.4, dx: 1 },
      acc: { night: 1 },
      meters: { '4/4': 1 },
      feel: 'city',
      bass: false,
      duet: 'counter',
    },
    prog: {
      forms: {
        major: [
          { name: 'IV–V–iii–vi', degrees: [3, 4, 2, 5], w: 2 },
          { name: 'ii–V–I–vi', degrees: [1, 4, 0, 5], w: 1.5 },
        ],
        minor: [
          { name: 'i–iv–i–iv', degrees: [0, 3, 0, 3], w: 2.5 },
          { name: 'VI–V–i–i', degrees: [5, 4, 0, 0], w: 2.5 },
          { name: 'iv–v–i–i', degrees: [3, 4, 0, 0], w: 2 },
          { name: 'i–VI–iv–V', degrees: [0, 5, 3, 4], w: 1.5 },
        ],
      },
    },
  },
  {
    name: 'Ipanema',
    style: 'bossa',
    weight: 3,
    pal: { vibes: 0.8, piano: 0.5 },
    bass: { string: 1 },
    bassModes: { pattern: 1 },
    bpm: [120, 138],
    scales: { major: 1 },
    drums: [1, { bossa: 1 }],
    count: [0.03, 0.07],
    dens: [0.1, 0.2],
    divs: { 8: 1 },
    lens: [8, 16],
    fx: ['reverb'],
    noFx: 0.3,
    links: 0,
    tex: { tape: [0.03, 0.1] },
    sway: [0, 0],
    quirks: [],
    quirkP: 0,
    song: {
      lead: { flute: 2.2, sax: 2, vibes: 1.2, nylon: 0.8 },
      acc: { bossa: 1 },
      meters: { '4/4': 1 },
      feel: 'bossa',
      bass: false,
      duet: 'counter',
    },
  },
  {
    name: 'Saudade',
    style: 'bossa',
    weight: 2.4,
    pal: { vibes: 0.8, piano: 0.5 },
    bass: { string: 1 },
    bassModes: { pattern: 1 },
    bpm: [92, 110],
    scales: { minor: 2.5, dorian: 1.6, harmonicMinor: 0.5 },
    drums: [1, { bossa: 1 }],
    dparts: {
      tk: { brush: 3, shake: 1.8, ride: 1.4, hat: 0.7, none: 1 },
      rim: { c32: 2, c23: 1, half: 1.6, batida: 0.5, none: 1 },
      kick: { surdo: 1.6, two: 1.6, drop: 1.4, none: 1.2 },
      thin: 0.5,
    },
    count: [0.03, 0.07],
    dens: [0.1, 0.2],
    divs: { 8: 1 },
    lens: [8, 16],
    fx: ['reverb'],
    noFx: 0.25,
    links: 0,
    tex: { tape: [0.05, 0.14] },
    sway: [0, 0],
    quirks: [],
    quirkP: 0,
    jazz: { dom: 0.75, ext: 0.8, m6: 0.3 },
    song: {
      lead: { nylon: 2, sax: 1.8, vibes: 1.3, flute: 1 },
      acc: { bossa: 1 },
      meters: { '4/4': 1 },
      feel: 'bossa',
      bass: false,
      duet: 'counter',
    },
  },
];

function evenly<Key extends string>(table: Readonly<Record<Key, unknown>>): Weights<Key> {
  const weights: Partial<Record<Key, number>> = {};
  for (const key in table) weights[key] = 1;
  return weights;
}

/** The mood of songs whose style was left open: everything is possible. */
export const openMood: MusicMood = {
  name: '스타일 없음',
  style: 'none',
  weight: 1,
  level: 0.8,
  pal: evenly(pickableInstruments),
  chips: { square: 1, tri: 1 },
  bass: evenly(bassInstrumentNames),
  bassModes: { pattern: 1, changes: 1, pedal: 1, rest: 1 },
  bpm: [50, 180],
  harm: evenChordWeights,
  drums: [0.5, evenly(drumStyleNames)],
  count: [0.4, 1.6],
  dens: [0.1, 0.7],
  divs: { 2: 1, 4: 1, 8: 1, 16: 1, 32: 1 },
  lens: [4, 6, 8, 12, 16],
  fx: basicEffects.filter((fx) => fx !== 'none'),
  noFx: 0.5,
  links: 0.5,
  revP: 0.15,
  tex: { tape: [0, 0.6], hiss: [0.5, 0, 0.3], bit: [0.3, 0, 0.5] },
  sway: [0, 1],
  quirks: quirkNames,
  quirkP: 0.5,
  arpP: 0.2,
};

/** The factor of a song whose character has this name. */
export const moodLevel = (name: string | undefined): number =>
  [...musicMoods, openMood].find((mood) => mood.name === name)?.level ?? 1;

export const moodsOf = (style: string): readonly MusicMood[] =>
  style === 'none' ? [openMood] : musicMoods.filter((mood) => mood.style === style);
