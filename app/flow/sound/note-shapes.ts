import { clamp } from '~/base/numbers';

import type { NodeRecord } from '../song/song-records';
import type { EffectId } from '../tables/effect-names';
import { keepVoice } from './note-voice';
import { putBefore, tellSampled } from './played-sounds';
import type { SoundGraph } from './sound-graph';

interface ShapedNote {
  readonly time: number;
  readonly duration: number;
  /** How strongly its node's effects act: 1 is the usual amount. */
  readonly amount: number;
  /** One step of its node, in seconds. */
  readonly stepLength: number;
}

/** How strongly a node's effects act. */
export const effectAmount = ({ depth }: Pick<NodeRecord, 'depth'>): number =>
  depth === undefined ? 1 : 2 * depth;

/** Puts the note's wobble, swell and sag before its destination, and gives the new one. */
export function shapeNote(
  { context }: SoundGraph,
  destination: AudioNode,
  {
    time,
    duration,
    amount,
    stepLength,
    has,
    bpm,
  }: ShapedNote & { readonly has: (effect: EffectId) => boolean; readonly bpm: number },
): AudioNode {
  let entrance = destination;
  const stage = () => {
    const before = putBefore(entrance, new GainNode(context));
    entrance = before;
    return before.gain;
  };

  if (has('wobble')) {
    const depth = clamp(0.3 * amount, 0.1, 0.48);
    const level = stage();
    level.value = 1 - depth;
    const wave = new OscillatorNode(context, { frequency: (bpm / 60) * 2 });
    wave.connect(new GainNode(context, { gain: depth })).connect(level);
    wave.start(time);
    wave.stop(time + duration + 0.1);
  }
  if (has('swell')) {
    const longest = Math.max(0.15, Math.min(1.4, 0.8 * duration));
    const level = stage();
    level.setValueAtTime(0, time);
    level.linearRampToValueAtTime(1, time + clamp(1.6 * amount * stepLength, 0.15, longest));
  }
  if (has('sag')) {
    const { from, to } = sagWindow(time, duration, stepLength);
    const level = stage();
    level.setValueAtTime(1, from);
    level.linearRampToValueAtTime(0, to);
  }
  return entrance;
}

/** Bends a note down while its sag fades it. */
export function sagNote(
  { playbackRate }: AudioBufferSourceNode,
  { time, rate, duration, amount, stepLength }: ShapedNote & { readonly rate: number },
): void {
  const { from, to } = sagWindow(time, duration, stepLength);
  playbackRate.setValueAtTime(rate, from);
  playbackRate.exponentialRampToValueAtTime(rate * clamp(1 - 0.14 * amount, 0.7, 0.97), to);
}

function sagWindow(time: number, duration: number, stepLength: number) {
  const from = time + Math.min(0.5 * duration, 0.8 * stepLength);
  return { from, to: from + clamp(1.2 * stepLength, 0.25, 1.2) };
}

/** Holds a moment of the buffer and lets it come and go. */
export function freezeNote(
  graph: SoundGraph,
  buffer: AudioBuffer,
  time: number,
  rate: number,
  gain: number,
  destination: AudioNode,
): void {
  const { context } = graph;
  const start = Math.max(time, context.currentTime);
  const length = Math.min(0.25, 0.5 * buffer.duration);
  const loopStart = Math.min(buffer.duration - length, 0.2 * buffer.duration);
  const source = new AudioBufferSourceNode(context, {
    buffer,
    playbackRate: rate,
    loop: true,
    loopStart,
    loopEnd: loopStart + length,
  });
  const envelope = new GainNode(context, { gain: 0 });
  envelope.gain.setValueAtTime(0, start);
  envelope.gain.linearRampToValueAtTime(gain, start + 0.35);
  envelope.gain.setValueAtTime(gain, start + 1);
  envelope.gain.linearRampToValueAtTime(0, start + 2.8);
  source
    .connect(new BiquadFilterNode(context, { type: 'lowpass', frequency: 2600 }))
    .connect(envelope)
    .connect(destination);
  source.start(start, loopStart);
  source.stop(start + 2.85);
  keepVoice(graph, source, envelope, start);
  tellSampled(graph, buffer, destination, { kind: 'frz', time: start, rate, gain });
}
