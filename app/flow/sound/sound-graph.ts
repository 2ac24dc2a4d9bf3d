import type { RandomSource } from '../harmony/weighted-choice';
import type { SongState } from '../song/song-records';
import type { DeviceId } from '../tables/device-names';
import type { DeviceChain, DeviceMatter } from './device-chains';
import { makeEffectBuses, type EffectBuses } from './effect-buses';
import { makeGrainBank, type GrainBank } from './grain-bank';
import { curveOf, inRow } from './node-kit';
import { nameWay, type PlayedSound } from './played-sounds';
import { makeNoteShelf, type NoteShelf } from './rendered-notes';
import { startCrew, type RenderingCrew } from './rendering-crew';
import { makeTapeStage, type TapeStage } from './tape-stage';

/** What makes sound from `time` on, until it ends. */
interface SoundingVoice {
  readonly time: number;
  readonly source: AudioScheduledSourceNode;
  readonly gain: GainNode;
  /** Single notes make room for others when too many sound. */
  readonly isNote: boolean;
}

/** How other nodes opened a node's filter last, and that filter if the node sounds without end. */
export interface Opening {
  hit?: { readonly time: number; readonly strength: number };
  filter?: BiquadFilterNode;
}

/** A device of the board as it sounds. */
export interface Device extends DeviceChain {
  readonly kind: DeviceId;
  /** Voices and other devices sound into this. */
  readonly input: GainNode;
  /** The device's steps open and close it. */
  readonly gate: GainNode;
  readonly output: GainNode;
  readonly panner: StereoPannerNode;
  /** To other devices, by their ids. */
  readonly sends: Map<number, { readonly level: GainNode; readonly to: Device }>;
  /** The audio time at which a note sounded into it last. */
  fedAt: number;
}

export interface DeviceCircuit {
  /** By node id. */
  readonly byId: Map<number, Device>;
  readonly matter: DeviceMatter;
  /** The song that the circuit follows by now. */
  song: SongState | null;
}

interface SoundSource {
  readonly context: BaseAudioContext;
  /** For noise, which is another one each time. */
  readonly random: RandomSource;
  /** A phone or tablet: fewer voices, less memory. */
  readonly isTouch: boolean;
}

/** Everything between a note and the loudspeakers. */
export interface SoundGraph extends SoundSource, EffectBuses {
  readonly master: GainNode;
  /** Where routed voices and the reverb end; it leads to `master`. */
  readonly pumpBus: GainNode;
  readonly tape: TapeStage;
  /** Its cutoff darkens all that sounds. */
  readonly tone: BiquadFilterNode;
  /** One channel or two. */
  readonly stereo: GainNode;
  /** After the song's volume, before Flow's own: what is recorded and measured. */
  readonly outGain: GainNode;
  readonly meter: AnalyserNode;
  readonly flowVolume: GainNode;
  /** Every source that was started and has not ended, also oscillators and loops, so that stop finds them. */
  readonly voices: Set<SoundingVoice>;
  readonly notes: NoteShelf;
  readonly grains: GrainBank;
  readonly crew: RenderingCrew;
  /** By node id. */
  readonly openings: Map<number, Opening>;
  readonly devices: DeviceCircuit;
  /** The reverbs of the middle and the back of the room, once a node stands there. */
  depthRooms: readonly AudioNode[] | null;
  /** The record that can be scratched, while the person wants it and its code is loaded. */
  readonly scratch: { isWanted: boolean; record: AudioWorkletNode | null };
  /** How many recordings run: meanwhile the context doesn't sleep. */
  recordings: number;
  /** Hears of everything that is played. */
  listener: ((sound: PlayedSound) => void) | null;
  /** Ends the waiting for silence. */
  stopWaiting: (() => void) | null;
}

/**
 * Builds the whole graph at once. It knows no song yet: `setMixVolume`, `setStereo`, `applyTexture` and
 * `buildBank` tell it.
 */
export function makeSoundGraph({ context, random, isTouch }: SoundSource): SoundGraph {
  const both = { channelCount: 2, channelCountMode: 'explicit' } as const;
  const master = new GainNode(context, both);
  // Without anything that sounds, what comes after it would fold to one channel in the middle of a note's end.
  const silence = new ConstantSourceNode(context, { offset: 0 });
  silence.connect(master);
  silence.start();
  const pumpBus = new GainNode(context);
  pumpBus.connect(master);

  const tape = makeTapeStage(context, random);
  const tone = new BiquadFilterNode(context, { type: 'lowpass', frequency: 20_000, Q: 0.5 });
  const stereo = new GainNode(context, both);
  const outGain = new GainNode(context);
  const flowVolume = new GainNode(context);
  inRow(
    master,
    new BiquadFilterNode(context, { type: 'highpass', frequency: 18, Q: 0.707 }),
    tape.input,
  );
  inRow(
    tape.output,
    new DynamicsCompressorNode(context, {
      threshold: -14,
      ratio: 6,
      attack: 0.002,
      release: 0.25,
      knee: 30,
    }),
    tone,
    stereo,
    new GainNode(context, { gain: 0.5 }),
    new WaveShaperNode(context, { curve: curveOf(4097, (value) => soften(2 * value)) }),
    outGain,
    flowVolume,
    context.destination,
  );
  const meter = new AnalyserNode(context, { fftSize: 512 });
  outGain.connect(meter);
  const buses = makeEffectBuses(context, random, { master, pumpBus });
  const reverb = buses.effects.get('reverb');
  nameWay(master, { k: 'bus', b: 'master' });
  nameWay(pumpBus, { k: 'bus', b: 'pump' });
  if (reverb) nameWay(reverb.input, { k: 'bus', b: 'reverb' });

  return {
    context,
    random,
    isTouch,
    master,
    pumpBus,
    tape,
    tone,
    stereo,
    outGain,
    meter,
    flowVolume,
    ...buses,
    voices: new Set(),
    notes: makeNoteShelf(isTouch),
    grains: makeGrainBank(),
    crew: startCrew(),
    openings: new Map(),
    devices: { byId: new Map(), matter: { context, random }, song: null },
    depthRooms: null,
    scratch: { isWanted: false, record: null },
    recordings: 0,
    listener: null,
    stopWaiting: null,
  };
}

/** Leaves what is below 0.7 alone and bends the rest, so that it never reaches 1. */
function soften(value: number): number {
  const size = Math.abs(value);
  return size <= 0.7 ? value : Math.sign(value) * (0.7 + 0.3 * Math.tanh((size - 0.7) / 0.3));
}

export function setStereo({ stereo }: SoundGraph, mono: boolean): void {
  stereo.channelCount = mono ? 1 : 2;
}

/** Evens out songs of different moods, before what is too loud is bent. */
export const setMoodLevel = ({ context, stereo }: SoundGraph, level: number): void => {
  stereo.gain.setTargetAtTime(level, context.currentTime, 0.015);
};

/** The song's own volume, 0 to 1, which recordings follow. */
export const setMixVolume = ({ context, outGain }: SoundGraph, volume: number): void => {
  outGain.gain.setTargetAtTime(volume, context.currentTime, 0.015);
};

/** The volume of Flow among the application's sounds, 0 to 1. */
export const setFlowVolume = ({ context, flowVolume }: SoundGraph, volume: number): void => {
  flowVolume.gain.setTargetAtTime(volume, context.currentTime, 0.03);
};

/** Silence at once, and nothing is left of it. End a recording before. */
export async function closeSound(graph: SoundGraph): Promise<void> {
  graph.stopWaiting?.();
  graph.crew.close();
  const { context } = graph;
  if (context instanceof AudioContext && context.state !== 'closed') await context.close();
}
