import { mulberry32 } from '~/base/seeded-draws';

import type { Samples } from '../instruments/signal-kit';
import { makeSoundGraph, type SoundGraph } from './sound-graph';

const rate = 48_000;

interface Heard {
  readonly left: Samples;
  readonly right: Samples;
}

/** Renders what `play` does with a graph of its own. At each of `later`, in seconds, it may do more. */
export async function hear(
  seconds: number,
  play: (graph: SoundGraph) => void,
  later: Readonly<Record<number, (graph: SoundGraph) => void>> = {},
): Promise<Heard> {
  const context = new OfflineAudioContext(2, seconds * rate, rate);
  const graph = makeSoundGraph({ context, random: mulberry32(1), isTouch: true });
  play(graph);
  for (const [time, act] of Object.entries(later)) {
    void context.suspend(Number(time)).then(() => {
      act(graph);
      return context.resume();
    });
  }
  const heard = await context.startRendering();
  return { left: heard.getChannelData(0), right: heard.getChannelData(1) };
}

/** The mean level of a stretch of time. */
export function loudness(samples: Samples, from: number, to: number): number {
  const part = samples.subarray(from * rate, to * rate);
  return Math.sqrt(part.reduce((sum, value) => sum + value * value, 0) / part.length);
}

/** How strong one pitch is in a stretch of time: the amplitude of its sine. */
export function strength(samples: Samples, hz: number, from: number, to: number): number {
  const part = samples.subarray(from * rate, to * rate);
  let [re, im] = [0, 0];
  for (const [frame, value] of part.entries()) {
    const window = 1 - Math.cos((2 * Math.PI * frame) / part.length);
    const angle = (2 * Math.PI * hz * frame) / rate;
    re += value * window * Math.cos(angle);
    im += value * window * Math.sin(angle);
  }
  return (2 * Math.hypot(re, im)) / part.length;
}

/** A sine of the length and pitch asked for. */
export function sineBuffer(seconds: number, hz: number, level = 0.2): AudioBuffer {
  const buffer = new AudioBuffer({ length: seconds * rate, sampleRate: rate });
  const samples = Float32Array.from(
    { length: buffer.length },
    (_, frame) => level * Math.sin((2 * Math.PI * hz * frame) / rate),
  );
  buffer.copyToChannel(samples, 0);
  return buffer;
}
