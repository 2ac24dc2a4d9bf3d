import { soundPackNames, type SoundPackName } from './pack-names';

/** One kind of sound: a timbre through which every cue of the application is heard. */
export interface SoundPack extends Partial<Materials> {
  readonly name: SoundPackName;
  readonly label: string;
  readonly description: string;
  readonly suits: string;
  readonly colour: string;
  readonly waveform: Waveform;
  /** Frequency ratio of every note. */
  readonly pitch: number;
  /** Time scale of every cue that is not a loop. */
  readonly duration: number;
  /** Seconds in which a note rises. */
  readonly attack: number;
  /** The higher, the quicker a note falls. */
  readonly decay: number;
  readonly noise: number;
  readonly transient: number;
  /** 0 to 1: how much of the noise lies high, and how quickly an onset click is gone. */
  readonly brightness: number;
  readonly echo: number;
  /** 16 is clean; fewer bits make steps that can be heard. */
  readonly bitDepth: number;
  /** Partials of every note: frequency ratio and amplitude. */
  readonly harmonics: readonly (readonly [ratio: number, amplitude: number])[];
  /** Phase modulation: a digital shimmer. */
  readonly fmRatio?: number;
  readonly fmDepth?: number;
  /** How far a note's pitch springs at its beginning. */
  readonly elasticity?: number;
}

export type Waveform = 'sine' | 'triangle' | 'square';

/** Amounts of the sounds that things make when they are touched. */
export interface Materials {
  readonly paper: number;
  readonly brush: number;
  readonly wood: number;
  readonly chime: number;
}

const timbres: Readonly<Record<SoundPackName, Omit<SoundPack, 'name'>>> = {
  minimal: {
    label: 'Minimal',
    description: 'Dry, precise, almost invisible.',
    suits: 'Long days of quiet work.',
    colour: '#8c8a84',
    waveform: 'sine',
    pitch: 1,
    duration: 0.78,
    attack: 0.004,
    decay: 2.3,
    noise: 0.05,
    transient: 0.15,
    brightness: 0.78,
    echo: 0,
    bitDepth: 16,
    harmonics: [
      [1, 1],
      [2, 0.08],
    ],
  },
  soft: {
    label: 'Soft',
    description: 'Rounded felt, warm and reassuring.',
    suits: 'Evenings, and ears that tire easily.',
    colour: '#c9a184',
    waveform: 'triangle',
    pitch: 0.9,
    duration: 1.08,
    attack: 0.012,
    decay: 1.65,
    noise: 0.08,
    transient: 0.08,
    brightness: 0.46,
    echo: 0.04,
    bitDepth: 16,
    harmonics: [
      [1, 1],
      [2, 0.14],
      [3, 0.04],
    ],
  },
  glass: {
    label: 'Glass',
    description: 'Bright, crystalline, and premium.',
    suits: 'Rooms where a clear signal must carry.',
    colour: '#8fb8c9',
    waveform: 'sine',
    pitch: 1.22,
    duration: 1.22,
    attack: 0.003,
    decay: 1.32,
    noise: 0.025,
    transient: 0.12,
    brightness: 0.95,
    echo: 0.09,
    bitDepth: 16,
    harmonics: [
      [1, 1],
      [2.72, 0.28],
      [4.19, 0.11],
      [6.8, 0.05],
    ],
  },
  arcade: {
    label: 'Arcade',
    description: 'Chunky pixels and cheerful voltage.',
    suits: 'Quests that feel like a game.',
    colour: '#d0568a',
    waveform: 'square',
    pitch: 1.08,
    duration: 0.86,
    attack: 0.002,
    decay: 1.1,
    noise: 0.035,
    transient: 0.2,
    brightness: 0.72,
    echo: 0.025,
    bitDepth: 8,
    harmonics: [
      [1, 1],
      [2, 0.08],
    ],
  },
  mechanical: {
    label: 'Mechanical',
    description: 'Switches, relays, and firm detents.',
    suits: 'Hands that like to feel a key.',
    colour: '#6f7780',
    waveform: 'triangle',
    pitch: 0.74,
    duration: 0.72,
    attack: 0.001,
    decay: 2.8,
    noise: 0.24,
    transient: 0.72,
    brightness: 0.58,
    echo: 0.015,
    bitDepth: 12,
    harmonics: [
      [1, 1],
      [1.5, 0.13],
      [2.1, 0.08],
    ],
  },
  organic: {
    label: 'Organic',
    description: 'Wood, water, breath, and small stones.',
    suits: 'Writing by an open window.',
    colour: '#7f9a6b',
    waveform: 'sine',
    pitch: 0.94,
    duration: 1.12,
    attack: 0.008,
    decay: 1.85,
    noise: 0.18,
    transient: 0.28,
    brightness: 0.4,
    echo: 0.055,
    bitDepth: 16,
    harmonics: [
      [1, 1],
      [1.48, 0.18],
      [2.02, 0.09],
      [3.05, 0.035],
    ],
  },
  dreamy: {
    label: 'Dreamy',
    description: 'Airy blooms, soft light, and slow sparkle.',
    suits: 'Journals and late ideas.',
    colour: '#a99bd0',
    waveform: 'sine',
    pitch: 1.05,
    duration: 1.18,
    attack: 0.02,
    decay: 1.42,
    noise: 0.045,
    transient: 0.045,
    brightness: 0.56,
    echo: 0.13,
    bitDepth: 16,
    harmonics: [
      [1, 1],
      [2, 0.12],
      [3.01, 0.07],
      [5.02, 0.025],
    ],
  },
  scifi: {
    label: 'Sci-fi',
    description: 'Clean holographic pings with a restrained digital shimmer.',
    suits: 'Dark themes and many panes.',
    colour: '#4fb3bf',
    waveform: 'sine',
    pitch: 1.1,
    duration: 0.84,
    attack: 0.0025,
    decay: 2.05,
    noise: 0.025,
    transient: 0.16,
    brightness: 0.82,
    echo: 0.035,
    bitDepth: 16,
    harmonics: [
      [1, 1],
      [2.01, 0.11],
      [3.98, 0.025],
    ],
    fmRatio: 2.01,
    fmDepth: 0.42,
  },
  rubber: {
    label: 'Rubber',
    description: 'Tactile elastic taps with a quick, friendly rebound.',
    suits: 'Sorting, dragging and ticking off.',
    colour: '#e08a5b',
    waveform: 'triangle',
    pitch: 0.86,
    duration: 0.88,
    attack: 0.0035,
    decay: 2.2,
    noise: 0.018,
    transient: 0.22,
    brightness: 0.5,
    echo: 0.012,
    bitDepth: 16,
    harmonics: [
      [1, 1],
      [1.5, 0.075],
      [2.02, 0.04],
    ],
    elasticity: 1.15,
  },
  cinematic: {
    label: 'Cinematic',
    description: 'Deep impacts, polished tails, and quiet scale.',
    suits: 'Good loudspeakers and few, large steps.',
    colour: '#5b5f86',
    waveform: 'sine',
    pitch: 0.7,
    duration: 1.28,
    attack: 0.008,
    decay: 1.78,
    noise: 0.12,
    transient: 0.55,
    brightness: 0.38,
    echo: 0.11,
    bitDepth: 16,
    harmonics: [
      [1, 1],
      [0.5, 0.22],
      [2, 0.1],
      [3, 0.035],
    ],
  },
  studio: {
    label: 'Studio',
    description: 'Tactile editing precision with warm cinematic restraint.',
    suits: 'Editing for hours with headphones on.',
    colour: '#b08d57',
    waveform: 'triangle',
    pitch: 0.86,
    duration: 0.82,
    attack: 0.004,
    decay: 2.15,
    noise: 0.09,
    transient: 0.24,
    brightness: 0.48,
    echo: 0.025,
    bitDepth: 16,
    harmonics: [
      [1, 1],
      [2, 0.11],
      [3, 0.035],
    ],
  },
  zen: {
    label: 'Zen',
    description: 'Pure tones, dry wood, and brief washi detail.',
    suits: 'Silence that should stay one.',
    colour: '#a8a58f',
    waveform: 'sine',
    pitch: 0.94,
    duration: 0.82,
    attack: 0.003,
    decay: 2.7,
    noise: 0,
    transient: 0.025,
    brightness: 0.52,
    echo: 0,
    bitDepth: 16,
    harmonics: [
      [1, 1],
      [2.01, 0.035],
    ],
    paper: 0.12,
    brush: 0.065,
    wood: 0.16,
    chime: 0.09,
  },
};

const soundPacks: readonly SoundPack[] = soundPackNames.map((name) => ({
  name,
  ...timbres[name],
}));

/** What a screen shows of the packs, for the user to choose one. */
export const soundPackChoices = soundPacks.map(({ name, label, description }) => ({
  name,
  label,
  description,
}));

export function packByName(name: string): SoundPack {
  const pack = soundPacks.find((entry) => entry.name === name);
  if (!pack) throw new Error(`Unknown sound pack: ${name}`);
  return pack;
}
