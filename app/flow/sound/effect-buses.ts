import type { RandomSource } from '../harmony/weighted-choice';
import type { EffectId } from '../tables/effect-names';
import { makeResonator, type ChordResonator } from './chord-resonator';
import { curveOf, inRow, noiseBuffer, send, soon, staircase, sway } from './node-kit';

/** The effects that all nodes share. */
export interface EffectBuses {
  /** Their entrances. An effect without one is made for each note. */
  readonly fxIn: ReadonlyMap<EffectId, AudioNode>;
  readonly echo: EchoLines;
  readonly resonator: ChordResonator;
}

interface EchoLines {
  readonly lines: readonly DelayNode[];
  /** Their delay; 0 before the first setting. */
  seconds: number;
}

const longestEcho = 1.9;

export function makeEffectBuses(
  context: BaseAudioContext,
  random: RandomSource,
  { master, pumpBus }: { readonly master: AudioNode; readonly pumpBus: AudioNode },
): EffectBuses {
  const level = (gain = 1) => new GainNode(context, { gain });
  const panned = (pan: number) => new StereoPannerNode(context, { pan });
  const filter = (type: BiquadFilterType, frequency: number, Q = 1) =>
    new BiquadFilterNode(context, { type, frequency, Q });
  const line = () => new DelayNode(context, { maxDelayTime: 2 });
  /** An effect that leads to the master bus. */
  const bus = (input: AudioNode, ...rest: readonly AudioNode[]) => {
    inRow(input, ...rest, master);
    return input;
  };

  const reverb = new ConvolverNode(context);
  soon(context, () => {
    const space = { seconds: 2.6, channels: 2 };
    reverb.buffer = noiseBuffer(
      context,
      random,
      space,
      (noise, passed) => noise * (1 - passed) ** 3.2,
    );
  });
  reverb.connect(pumpBus);

  const delay = line();
  inRow(delay, filter('lowpass', 3200), level(0.55), delay);

  const chorus = level();
  for (const [seconds, hz, pan] of [
    [0.012, 0.23, -0.7],
    [0.017, 0.31, 0.7],
  ] as const) {
    const tap = new DelayNode(context, { maxDelayTime: 0.1, delayTime: seconds });
    sway(context, hz, 0.003, tap.delayTime);
    inRow(chorus, tap, panned(pan), level(0.5), master);
  }

  const breath = filter('lowpass', 900, 4);
  sway(context, 1 / 8, 700, breath.frequency);

  const pingpong = level();
  const [left, right] = [line(), line()];
  inRow(pingpong, filter('lowpass', 3800), left, panned(-0.85), master);
  send(left, 0.5, right);
  inRow(right, panned(0.85), master);
  send(right, 0.5, left);

  const [drifting, rocking] = [panned(0), level(0.9)];
  sway(context, 1 / 14, 0.85, drifting.pan);
  sway(context, 2.3, 0.22, rocking.gain);

  const ring = level(0);
  sway(context, 523, 1, ring.gain);

  const vowel = level();
  const mouth = level(3.2);
  for (const [hz, depth] of [
    [560, 240],
    [925, 225],
    [2700, 200],
  ] as const) {
    const formant = filter('bandpass', hz, 8);
    // Sines that begin together move together.
    sway(context, 0.15, depth, formant.frequency);
    inRow(vowel, formant, mouth);
  }
  mouth.connect(master);

  const speaker = new WaveShaperNode(context, {
    curve: curveOf(1024, (value) => Math.tanh(3 * value) / Math.tanh(3)),
  });
  const resonator = makeResonator(context, random, master);
  return {
    fxIn: new Map<EffectId, AudioNode>([
      ['reverb', reverb],
      ['shimmer', reverb],
      ['revverb', reverb],
      ['delay', bus(level(), delay)],
      ['crush', bus(new WaveShaperNode(context, { curve: staircase(1024, 3) }))],
      ['lpf', bus(filter('lowpass', 480, 7), level(1.3))],
      ['hpf', bus(filter('highpass', 3600, 7), level(1.3))],
      ['bpf', bus(filter('bandpass', 1400, 10), level(2.4))],
      ['chorus', chorus],
      ['breath', bus(breath, level(1.2))],
      ['pingpong', pingpong],
      ['float', bus(level(), drifting, rocking)],
      ['ring', bus(level(), ring, level(1.4))],
      ['vowel', vowel],
      ['reso', resonator.input],
      ['radio', bus(filter('highpass', 500), filter('lowpass', 2800), speaker, level(0.42))],
    ]),
    echo: { lines: [delay, left, right], seconds: 0 },
    resonator,
  };
}

/** Sets the time between two echoes. It may be called with every tick. */
export function setEchoTime(
  { context, echo }: { readonly context: BaseAudioContext; readonly echo: EchoLines },
  seconds: number,
): void {
  const wanted = Math.min(longestEcho, seconds);
  if (wanted === echo.seconds) return;
  for (const { delayTime } of echo.lines) {
    if (echo.seconds === 0) delayTime.value = wanted;
    else delayTime.setTargetAtTime(wanted, context.currentTime, 0.03);
  }
  echo.seconds = wanted;
}
