import type { EffectId } from '../tables/effect-names';

/** What a buffer holds: a rendered note, or a grain of the song's bank. The 1 stands for backwards. */
export type SampleName =
  | readonly ['n', inst: string, midi: number, reversed: 0 | 1, duty: number]
  | readonly ['b', grain: number, reversed: 0 | 1];

/** Where a sound goes, so that it can go there again. */
export type SoundWay =
  | { readonly k: 'bus'; readonly b: 'master' | 'pump' | 'reverb' | 'drum' | 'bass' }
  | { readonly k: 'pan'; readonly pan: number }
  | {
      readonly k: 'node';
      readonly pan: number;
      readonly layer: 0 | 1 | 2;
      readonly fx: EffectId;
      readonly fx2: EffectId;
      readonly depth: number | null;
      /** What the mix sent to effects at that moment. */
      readonly send: number;
      /** The cutoff of a low-pass before all this; 0 for none. */
      readonly lp: number;
      /** Where it goes without an effect, if not into the mix. */
      readonly b?: 'drum' | 'bass';
    };

/** A buffer that plays, at an audio time. */
type SampledSound = { readonly time: number; readonly rate: number; readonly gain: number } & (
  | {
      readonly kind: 'v';
      readonly offset: number;
      /** 0 for the rest of the buffer. */
      readonly duration: number;
      readonly loop?: readonly [start: number, end: number];
    }
  | { readonly kind: 'frz' }
  | {
      /** A step of the wave node with this id. */
      readonly kind: 'flow';
      readonly id: number;
      /** The time constant with which it comes to its gain. */
      readonly glide: number;
      readonly loop: readonly [start: number, length: number];
    }
);

/** Something that is played, told as soon as it is planned. */
export type PlayedSound =
  | (SampledSound & { readonly sample: SampleName; readonly way: SoundWay })
  | {
      readonly kind: 'sub';
      readonly time: number;
      readonly hz: number;
      readonly gain: number;
      readonly duration: number;
      /** The pitch from which it glides; 0 for an octave above. */
      readonly from: number;
    }
  | { readonly kind: 'drn'; readonly time: number; readonly hz: number; readonly duration: number }
  | { readonly kind: 'fstop'; readonly time: number; readonly id: number }
  /** All that was told for a later time is taken back. */
  | { readonly kind: 'cut'; readonly time: number };

// Both belong to what they describe and go with it.
const samples = new WeakMap<AudioBuffer, SampleName>();
const ways = new WeakMap<AudioNode, SoundWay>();

export function nameSample(buffer: AudioBuffer, name: SampleName): AudioBuffer {
  samples.set(buffer, name);
  return buffer;
}

/** Whoever opens an entrance for voices says where it leads. */
export const nameWay = (entrance: AudioNode, way: SoundWay): void => void ways.set(entrance, way);

/** Puts a stage before an entrance: what sounds into it goes the same way. `lp` is its cutoff, if it has one. */
export function putBefore<Stage extends AudioNode>(
  entrance: AudioNode,
  stage: Stage,
  lp?: number,
): Stage {
  const way = ways.get(entrance);
  if (way) ways.set(stage, way.k === 'node' && lp !== undefined ? { ...way, lp } : way);
  stage.connect(entrance);
  return stage;
}

/** Tells who listens that a buffer plays into an entrance. Unnamed ones can't be played again. */
export function tellSampled(
  { listener }: { readonly listener: ((sound: PlayedSound) => void) | null },
  buffer: AudioBuffer,
  entrance: AudioNode,
  sound: SampledSound,
): void {
  const [sample, way] = [samples.get(buffer), ways.get(entrance)];
  if (sample && way) listener?.({ ...sound, sample, way });
}
