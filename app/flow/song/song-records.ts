import type { ChordWeights } from '../tables/chord-types';
import type { PartId } from '../tables/device-names';
import type { DrumKit, DrumStyle } from '../tables/drum-names';
import type { EffectId, LinkType } from '../tables/effect-names';
import type { BassInstrument, InstrumentId, PickedInstrument } from '../tables/instrument-names';
import type { BassMode, BossaDrumParts, DuetMode, Quirk } from '../tables/music-moods';
import type { JazzColours, RepeatMode, StyleId } from '../tables/music-styles';
import type { ProgressionRules } from '../tables/named-progressions';
import type {
  Articulation,
  Dynamic,
  Hairpin,
  Ornament,
  StepCondition,
} from '../tables/playing-marks';
import type { MeterName } from '../tables/song-meters';
import type { Weights } from '../tables/weights';
import type { ThemeRecord } from './song-theme';

/** `len` steps; bit i of `pat` is set when step i sounds. */
export interface StepPattern {
  readonly len: number;
  readonly pat: number;
}

/** What a node does for the whole song instead of playing its own loop. */
export type SongRole = 'lead' | 'lead2' | 'chord' | 'bass' | 'pad' | 'sect' | 'drums';

export interface NodeRecord extends StepPattern {
  readonly id: number;
  /** From 0 to 1: left to right in the room, and high to low in pitch. */
  readonly x: number;
  readonly y: number;
  readonly inst: InstrumentId;
  /** The grain that nodes without a pitch play, 0 to 95. */
  readonly buf: number;
  readonly duty: number;
  /** Steps of a whole note. */
  readonly div: number;
  readonly fx: EffectId;
  readonly fx2?: EffectId;
  readonly vol: number;
  readonly rev: boolean;
  readonly mute: boolean;
  /** The node's own pattern, kept while motifs drive it, and the motif's variant that does. */
  readonly free: StepPattern;
  readonly mot: StepPattern | null;
  readonly useMot: boolean;
  readonly arp: boolean;
  readonly layer: 0 | 1 | 2;
  /** How much goes to the effects: 0.5 is the usual amount. */
  readonly depth?: number;
  readonly dyn?: Dynamic;
  readonly art?: Articulation;
  readonly hair?: Hairpin;
  readonly ferm?: boolean;
  readonly orn?: Ornament;
  readonly ped?: boolean;
  readonly vib?: boolean;
  readonly gliss?: boolean;
  /** Sixteen, one a step. */
  readonly cond?: readonly StepCondition[];
  readonly oct?: number;
  /** The device or modulator that this node is. */
  readonly part?: PartId;
  readonly sing?: SongRole;
  /** The steps that the song gave a role's node last; while `pat` is the same, the song may change both. */
  readonly singAuto?: number | null;
  readonly duet?: DuetMode;
  /** The loop that a player of the band was before, for when it becomes one again. Files don't keep it. */
  readonly loopWas?: Pick<NodeRecord, 'len' | 'pat' | 'div' | 'inst'>;
}

export interface LinkRecord {
  readonly a: number;
  readonly b: number;
  readonly type: LinkType;
  /** How often it acts; 1 when missing. */
  readonly p?: number;
  /** Its strength; `usualWeight` when missing. */
  readonly w?: number;
}

export const usualWeight = 0.7;

/** The volume at which the song's drums and its bass play as loud as they are written. */
export const usualVolume = 0.6;

export interface MixRecord {
  readonly vol: number;
  readonly dens: number;
  readonly spread: number;
  readonly gate: number;
  readonly send: number;
  readonly tape: number;
  readonly hiss: number;
  readonly bit: number;
}

/** Lanes of 16 steps, as masks. What an optional lane lacks is silent. */
export interface DrumLanes {
  readonly kick: number;
  readonly snare: number;
  readonly hat: number;
  readonly ghost: number;
  readonly clap: number;
  readonly open?: number;
  readonly ride?: number;
  readonly chick?: number;
  readonly sweep?: number;
  readonly bell?: number;
  readonly shake?: number;
  readonly brush?: number;
  /** One mask a bar, in turn. */
  readonly rim?: readonly number[] | null;
  /** Levels of the four eighths of each half bar. */
  readonly acc8?: readonly number[] | null;
}

export interface DrumPattern extends DrumLanes {
  readonly acc16?: boolean;
  readonly jazz?: 'ride' | 'brush';
  readonly soft?: number;
  readonly fill?: boolean;
  /** The lanes that go on in thin sections. */
  readonly thin?: readonly string[];
  /** What replaces lanes in the last bar of a phrase, and in the third phrase of a song of 16 bars. */
  readonly turn?: Partial<DrumLanes>;
  readonly alt?: Partial<DrumLanes>;
  readonly parts?: readonly string[];
}

/** A rhythm of the bass on a grid of eighths or sixteenths. */
export interface BassPattern {
  readonly div: number;
  readonly pat: number;
  /** Root and fifth only. */
  readonly plain?: boolean;
}

/** What was drawn from style and mood when the song was made. */
export interface SongCharacter {
  readonly name: string;
  readonly char: string;
  readonly style: StyleId;
  readonly pal: Weights<PickedInstrument>;
  readonly chips?: Weights<'square' | 'tri' | 'noise'>;
  readonly kinds?: readonly number[];
  readonly bassModes: Weights<BassMode>;
  readonly divs: Weights<number>;
  readonly lens: readonly number[];
  readonly fx: readonly EffectId[];
  readonly noFx: number;
  readonly revP?: number;
  /** Energy, 0 to 1. */
  readonly e: number;
  readonly bpm: number;
  readonly scale: string;
  readonly root: number;
  readonly chord: boolean;
  readonly bass: boolean;
  readonly bassInst: BassInstrument;
  readonly slowHarm?: boolean;
  readonly drums: boolean;
  readonly drumStyle: DrumStyle;
  readonly count: number;
  readonly dens: number;
  readonly links: number;
  readonly linkW: Weights<'sync' | 'pos' | 'jump'>;
  readonly tex: Pick<MixRecord, 'tape' | 'hiss' | 'bit'>;
  readonly sway: number;
  readonly yTop: number;
  readonly ySpan: number;
  readonly quirks: readonly Quirk[];
  readonly quirkP: number;
  readonly quirk?: Quirk;
  readonly dust: number;
  readonly dusted?: boolean;
  readonly swing: number;
  readonly kick: number;
  readonly arpP: number;
  readonly swingGrid: 8 | 16;
  readonly jazz?: JazzColours;
  readonly harm?: ChordWeights;
  readonly prog?: ProgressionRules;
  readonly meters?: Weights<MeterName>;
  readonly melodyP: number;
  readonly song?: { readonly acc: string; readonly feel: string; readonly vary?: RepeatMode };
  readonly lead?: PickedInstrument;
  readonly leads?: Weights<PickedInstrument>;
  readonly duet?: DuetMode;
  readonly songMeter?: MeterName;
  readonly kit?: '808' | '80';
  readonly dparts?: BossaDrumParts;
  readonly halfHarm: boolean;
}

/**
 * A whole song: settings, board and progression. It is never changed, only replaced, so that undo and the
 * library can keep what it was.
 */
export interface SongState {
  readonly seed: string;
  readonly bpm: number;
  readonly nodes: readonly NodeRecord[];
  readonly links: readonly LinkRecord[];
  /** The next node's id. Ids are not used twice in a song. */
  readonly nid: number;
  /** How much nodes change by themselves, and how far their number sways. */
  readonly evo: number;
  readonly sway: number;
  readonly M: MixRecord;
  readonly mono: boolean;
  /** The effects that are switched off. */
  readonly fxOff: readonly EffectId[];
  /** What the person picked for new nodes; empty for everything that suits the mood. */
  readonly inst: readonly PickedInstrument[];
  readonly scale: string;
  readonly root: number;
  readonly chord: boolean;
  readonly color: boolean;
  readonly cadence: boolean;
  /** One degree a bar, with its colour: a word ("7", "9", "sus"), a chord code or none. */
  readonly prog: readonly number[];
  readonly cols: readonly (string | null)[];
  /** The second chords of the bars; empty, or as many as `prog`. */
  readonly prog2: readonly number[];
  readonly cols2: readonly (string | null)[];
  readonly progName: string;
  /** The progression was chosen by hand. */
  readonly hand: boolean;
  /** Passes until a new progression; 0 leaves it to the song. */
  readonly progEvery: number;
  readonly autoProg: boolean;
  readonly autoKey: boolean;
  readonly autoNodes: boolean;
  readonly autoParts: boolean;
  readonly bass: boolean;
  readonly bassInst: BassInstrument;
  readonly bassPat: BassPattern | null;
  readonly bassMode: BassMode;
  readonly drums: boolean;
  readonly drumStyle: DrumStyle;
  /** "" leaves the kit to the style. */
  readonly drumKit: DrumKit | '';
  readonly drumPat: DrumPattern | null;
  readonly drumFeel: 'full' | 'light' | 'rest';
  readonly meter: MeterName;
  readonly swing: number;
  readonly swingGrid: 8 | 16;
  readonly tempoMark: 'rit' | 'accel' | '';
  readonly breathMark: boolean;
  readonly motif: boolean;
  readonly motifs: readonly StepPattern[];
  /** Whether the song goes through sections, and what leads them. */
  readonly layers: boolean;
  readonly macro: 'random' | 'arc' | 'form';
  readonly char: SongCharacter | null;
  /** The theme that the person keeps for all melodies. */
  readonly theme: ThemeRecord | null;
}

export const emptySong: SongState = {
  seed: '',
  bpm: 66,
  nodes: [],
  links: [],
  nid: 1,
  evo: 0.3,
  sway: 0.5,
  M: { vol: 0.8, dens: 1, spread: 0, gate: 1, send: 1, tape: 0.3, hiss: 0.1, bit: 0 },
  mono: false,
  fxOff: [],
  inst: [],
  scale: 'penta',
  root: 0,
  chord: true,
  color: true,
  cadence: true,
  prog: [],
  cols: [],
  prog2: [],
  cols2: [],
  progName: '',
  hand: false,
  progEvery: 0,
  autoProg: true,
  autoKey: true,
  autoNodes: true,
  autoParts: true,
  bass: true,
  bassInst: 'piano',
  bassPat: null,
  bassMode: 'pattern',
  drums: false,
  drumStyle: 'back',
  drumKit: '',
  drumPat: null,
  drumFeel: 'full',
  meter: '4/4',
  swing: 0,
  swingGrid: 16,
  tempoMark: '',
  breathMark: false,
  motif: false,
  motifs: [],
  layers: true,
  macro: 'random',
  char: null,
  theme: null,
};

export const byId = (song: SongState, id: number): NodeRecord | undefined =>
  song.nodes.find((node) => node.id === id);

/** Adds a node that was made with the song's next id. */
export const addNode = (song: SongState, node: NodeRecord): SongState => ({
  ...song,
  nodes: [...song.nodes, node],
  nid: Math.max(song.nid, node.id + 1),
});

/** The same song when no node has the id. */
export function changeNode(song: SongState, id: number, change: Partial<NodeRecord>): SongState {
  if (!byId(song, id)) return song;
  const nodes = song.nodes.map((node) => (node.id === id ? { ...node, ...change } : node));
  return { ...song, nodes };
}

/** A node goes with all its links. */
export const removeNode = (song: SongState, id: number): SongState => ({
  ...song,
  nodes: song.nodes.filter((node) => node.id !== id),
  links: song.links.filter(({ a, b }) => a !== id && b !== id),
});

/** "none" for an effect that is missing or switched off. */
export const activeEffect = (song: SongState, fx: EffectId | undefined): EffectId =>
  fx === undefined || song.fxOff.includes(fx) ? 'none' : fx;

/** The effects that the song's nodes have. */
export const effectsOf = (song: SongState): ReadonlySet<EffectId> =>
  new Set(song.nodes.flatMap(({ fx, fx2 }) => [activeEffect(song, fx), activeEffect(song, fx2)]));
