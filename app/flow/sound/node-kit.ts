import type { RandomSource } from '../harmony/weighted-choice';

/** Connects each node to the next and returns the last. */
export const inRow = (first: AudioNode, ...rest: readonly AudioNode[]): AudioNode =>
  rest.reduce((from, to) => from.connect(to), first);

/** Moves a parameter up and down by `depth`, for as long as the context lives. */
export function sway(
  context: BaseAudioContext,
  hz: number,
  depth: number,
  ...targets: readonly AudioParam[]
): GainNode {
  const wave = new OscillatorNode(context, { frequency: hz });
  const amount = new GainNode(context, { gain: depth });
  wave.connect(amount);
  for (const target of targets) amount.connect(target);
  wave.start();
  return amount;
}

/** Sends a share of what a node gives somewhere else. */
export function send(from: AudioNode, level: number, to: AudioNode): void {
  inRow(from, new GainNode(from.context, { gain: level }), to);
}

/** What a wave shaper makes of the inputs from -1 to 1. */
export const curveOf = (
  points: number,
  shape: (value: number) => number,
): Float32Array<ArrayBuffer> =>
  Float32Array.from({ length: points }, (_, i) => shape((2 * i) / (points - 1) - 1));

/** As many steps on each side of 0. */
export const staircase = (points: number, steps: number): Float32Array<ArrayBuffer> =>
  curveOf(points, (value) => Math.round(value * steps) / steps);

/** Leaves long work for a task of its own while the page is in use. Whoever renders offline needs it now. */
export function soon(context: BaseAudioContext, work: () => void): void {
  if (context instanceof AudioContext) setTimeout(work);
  else work();
}

/** `sample` gets white noise, and how much of the buffer has passed. */
export function noiseBuffer(
  context: BaseAudioContext,
  random: RandomSource,
  { seconds, channels = 1 }: { readonly seconds: number; readonly channels?: number },
  sample: (noise: number, passed: number) => number = (noise) => noise,
): AudioBuffer {
  const length = Math.floor(seconds * context.sampleRate);
  const buffer = new AudioBuffer({
    length,
    numberOfChannels: channels,
    sampleRate: context.sampleRate,
  });
  for (let channel = 0; channel < channels; channel += 1) {
    const samples = buffer.getChannelData(channel);
    for (let frame = 0; frame < length; frame += 1) {
      samples[frame] = sample(2 * random() - 1, frame / length);
    }
  }
  return buffer;
}

/** Noise that plays without end. */
export function noiseLoop(context: BaseAudioContext, buffer: AudioBuffer): AudioBufferSourceNode {
  const source = new AudioBufferSourceNode(context, { buffer, loop: true });
  source.start();
  return source;
}
