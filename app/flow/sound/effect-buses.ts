import type { RandomSource } from '../harmony/weighted-choice';
import type { EffectId } from '../tables/effect-names';
import { makeResonator, tuneStrings, type ChordResonator } from './chord-resonator';
import { curveOf, inRow, noiseBuffer, send, soon, staircase, sway } from './node-kit';

/** An effect that all nodes share. It is part of the sound only while it is needed: even its silence costs. */
interface SharedEffect {
  readonly input: AudioNode;
  readonly output: GainNode;
  /** Where it leads. */
  readonly to: AudioNode;
  /** The audio time at which something was led into it last; null while it isn't needed. */
  usedAt: number | null;
}

/** The effects that all nodes share. */
export interface EffectBuses {
  /** An effect that isn't among them is made for each note. */
  readonly effects: ReadonlyMap<EffectId, SharedEffect>;
  readonly echo: EchoLines;
  readonly resonator: ChordResonator;
}

interface EchoLines {
  readonly lines: readonly DelayNode[];
  /** Their delay; 0 before the first setting. */
  seconds: number;
}

const longestEcho = 1.9;
/** For how many seconds after its last note an effect may be heard: notes ring, and echoes return. */
const longestTail = 30;

type Player = EffectBuses & { readonly context: BaseAudioContext };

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
  const shared = (input: AudioNode, output = level(), to: AudioNode = master): SharedEffect => {
    return { input, output, to, usedAt: null };
  };
  const bus = (input: AudioNode, ...rest: readonly AudioNode[]) => {
    const effect = shared(input);
    inRow(input, ...rest, effect.output);
    return effect;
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
  const room = shared(reverb, level(), pumpBus);
  reverb.connect(room.output);

  const delay = line();
  inRow(delay, filter('lowpass', 3200), level(0.55), delay);

  const chorus = shared(level());
  for (const [seconds, hz, pan] of [
    [0.012, 0.23, -0.7],
    [0.017, 0.31, 0.7],
  ] as const) {
    const tap = new DelayNode(context, { maxDelayTime: 0.1, delayTime: seconds });
    sway(context, hz, 0.003, tap.delayTime);
    inRow(chorus.input, tap, panned(pan), level(0.5), chorus.output);
  }

  const breath = filter('lowpass', 900, 4);
  sway(context, 1 / 8, 700, breath.frequency);

  const pingpong = shared(level());
  const [left, right] = [line(), line()];
  inRow(pingpong.input, filter('lowpass', 3800), left, panned(-0.85), pingpong.output);
  send(left, 0.5, right);
  inRow(right, panned(0.85), pingpong.output);
  send(right, 0.5, left);

  const [drifting, rocking] = [panned(0), level(0.9)];
  sway(context, 1 / 14, 0.85, drifting.pan);
  sway(context, 2.3, 0.22, rocking.gain);

  const ring = level(0);
  sway(context, 523, 1, ring.gain);

  const vowel = shared(level(), level(3.2));
  for (const [hz, depth] of [
    [560, 240],
    [925, 225],
    [2700, 200],
  ] as const) {
    const formant = filter('bandpass', hz, 8);
    // Sines that begin together move together.
    sway(context, 0.15, depth, formant.frequency);
    inRow(vowel.input, formant, vowel.output);
  }

  const speaker = new WaveShaperNode(context, {
    curve: curveOf(1024, (value) => Math.tanh(3 * value) / Math.tanh(3)),
  });
  const resonator = makeResonator(context, random);
  return {
    effects: new Map<EffectId, SharedEffect>([
      ['reverb', room],
      ['shimmer', room],
      ['revverb', room],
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
      ['reso', shared(resonator.input, resonator.output)],
      ['radio', bus(filter('highpass', 500), filter('lowpass', 2800), speaker, level(0.42))],
    ]),
    echo: { lines: [delay, left, right], seconds: 0 },
    resonator,
  };
}

/** The entrance of a shared effect, which from now on is heard. To be asked for each note. */
export function intoEffect(graph: Player, id: EffectId): AudioNode | undefined {
  const { context, effects, resonator } = graph;
  const effect = effects.get(id);
  if (!effect) return undefined;
  if (effect.usedAt === null) effect.output.connect(effect.to);
  effect.usedAt = context.currentTime;
  if (effect.input === resonator.input) tuneStrings(resonator, context.currentTime);
  return effect.input;
}

/** Lets go of the effects that none of these needs, once they have faded. */
export function restEffects({ context, effects }: Player, needed: ReadonlySet<EffectId>): void {
  const inputs = new Set([...needed].map((id) => effects.get(id)?.input));
  for (const effect of new Set(effects.values())) {
    const isHeard = effect.usedAt === null || context.currentTime < effect.usedAt + longestTail;
    if (isHeard || inputs.has(effect.input)) continue;
    effect.usedAt = null;
    effect.output.disconnect();
  }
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
