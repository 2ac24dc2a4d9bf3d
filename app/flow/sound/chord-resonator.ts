import { clamp } from '~/base/numbers';

import type { RandomSource } from '../harmony/weighted-choice';
import { noteHz } from '../instruments/signal-kit';
import type { EffectId } from '../tables/effect-names';
import { inRow, noiseBuffer, noiseLoop, send } from './node-kit';

/** Strings that ring along with what they hear, on the notes that fit the song. */
export interface ChordResonator {
  readonly input: AudioNode;
  readonly output: GainNode;
  readonly bands: readonly { readonly string: BiquadFilterNode; readonly level: GainNode }[];
  /** The notes that fit by now, and those to which the strings are tuned. */
  notes: readonly number[];
  tuned: readonly number[];
}

const bandCount = 15;
/** How long a string rings, in seconds. */
const ring = 0.55;
const lowest = 45;
const highest = 93;

export function makeResonator(context: BaseAudioContext, random: RandomSource): ChordResonator {
  const input = new GainNode(context);
  // Noise that is as loud as the input: it makes strings ring that the input doesn't touch.
  const bow = new GainNode(context, { gain: 0 });
  input.connect(bow.gain);
  noiseLoop(context, noiseBuffer(context, random, { seconds: 2 })).connect(bow);

  const touched = new GainNode(context);
  send(input, 2.2, touched);
  send(bow, 0.9 * Math.sqrt(11_025 * Math.PI * ring), touched);

  const sum = new GainNode(context, { gain: 1 / Math.sqrt(bandCount) });
  const bands = Array.from({ length: bandCount }, () => {
    const string = new BiquadFilterNode(context, { type: 'bandpass', frequency: 440 });
    const level = new GainNode(context, { gain: 0 });
    inRow(touched, string, level, sum);
    return { string, level };
  });
  const even = { threshold: -16, ratio: 8, attack: 0.003, release: 0.2, knee: 30 };
  const output = new GainNode(context);
  inRow(sum, new DynamicsCompressorNode(context, even), output);
  return { input, output, bands, notes: [], tuned: [] };
}

interface Player {
  readonly resonator: ChordResonator;
  readonly effects: ReadonlyMap<EffectId, { readonly usedAt: number | null }>;
}

/** Tunes the strings to the lowest notes that are allowed at the time. Those that nobody hears wait. */
export function tuneResonator(
  { resonator, effects }: Player,
  time: number,
  isAllowed: (midi: number) => boolean,
): void {
  const notes: number[] = [];
  for (let midi = lowest; midi <= highest && notes.length < bandCount; midi += 1) {
    if (isAllowed(midi)) notes.push(midi);
  }
  if (notes.join() === resonator.notes.join()) return;
  resonator.notes = notes;
  if (effects.get('reso')?.usedAt != null) tuneStrings(resonator, time);
}

export function tuneStrings(resonator: ChordResonator, time: number): void {
  const { notes, tuned } = resonator;
  if (notes === tuned) return;
  resonator.tuned = notes;
  for (const [place, { string, level }] of resonator.bands.entries()) {
    const note = notes[place];
    const loudness = note === undefined ? 0 : 1 - (place / bandCount) * 0.45;
    level.gain.setTargetAtTime(loudness, time, 0.03);
    if (note === undefined) continue;
    const hz = noteHz(note);
    string.frequency.setTargetAtTime(hz, time, 0.02);
    string.Q.setTargetAtTime(clamp(Math.PI * hz * ring, 8, 1500), time, 0.02);
  }
}
