import type { RandomSource } from '../harmony/weighted-choice';
import type { MixRecord } from '../song/song-records';
import { curveOf, inRow, noiseBuffer, noiseLoop, soon, staircase, sway } from './node-kit';

/** What the sliders tape, hiss and bit move. */
export interface TapeStage {
  readonly input: AudioNode;
  readonly output: AudioNode;
  readonly wow: AudioParam;
  readonly flutter: AudioParam;
  readonly warm: AudioParam;
  readonly clean: AudioParam;
  /** It leads to the output once it is needed: even its silence costs. */
  readonly crushed: GainNode;
  readonly whole: AudioParam;
  readonly cutoff: AudioParam;
  readonly hiss: AudioParam;
  readonly crusher: WaveShaperNode;
  /** The crusher's depth; 0 before the first setting. */
  bits: number;
}

export function makeTapeStage(context: BaseAudioContext, random: RandomSource): TapeStage {
  const input = new DelayNode(context, { maxDelayTime: 0.1, delayTime: 0.012 });
  const wow = sway(context, 0.43, 0, input.delayTime);
  const flutter = sway(context, 6.1, 0, input.delayTime);

  const level = (gain: number) => new GainNode(context, { gain });
  const [clean, warm, coloured] = [level(1), level(0), level(1)];
  const drive = curveOf(2048, (value) => Math.tanh(2.4 * value) / Math.tanh(2.4));
  inRow(input, clean, coloured);
  inRow(input, new WaveShaperNode(context, { curve: drive, oversample: '2x' }), warm, coloured);

  const crusher = new WaveShaperNode(context);
  const [whole, crushed] = [level(1), level(0)];
  const age = new BiquadFilterNode(context, { type: 'lowpass', frequency: 20_000, Q: 0.5 });
  inRow(coloured, whole, age);
  inRow(coloured, crusher, crushed);

  const hiss = level(0);
  hiss.connect(age);
  soon(context, () => noiseLoop(context, hissBuffer(context, random)).connect(hiss));
  return {
    input,
    output: age,
    wow: wow.gain,
    flutter: flutter.gain,
    warm: warm.gain,
    clean: clean.gain,
    crushed,
    whole: whole.gain,
    cutoff: age.frequency,
    hiss: hiss.gain,
    crusher,
    bits: 0,
  };
}

/** Soft noise with a crackle now and then. */
function hissBuffer(context: BaseAudioContext, random: RandomSource): AudioBuffer {
  let [a, b, c] = [0, 0, 0];
  return noiseBuffer(context, random, { seconds: 4 }, (noise) => {
    a = 0.99765 * a + 0.099 * noise;
    b = 0.963 * b + 0.2965 * noise;
    c = 0.57 * c + 1.0527 * noise;
    const crackle = random() < 0.0004 ? 0.7 * (2 * random() - 1) : 0;
    return 0.05 * (a + b + c + 0.1848 * noise) + crackle;
  });
}

/** Sets the texture as the song's mix says. A stopped song doesn't hiss. */
export function applyTexture(
  { context, tape }: { readonly context: BaseAudioContext; readonly tape: TapeStage },
  { tape: age, hiss, bit }: MixRecord,
  isPlaying: boolean,
): void {
  const glide = (param: AudioParam, value: number, seconds = 0.015) =>
    param.setTargetAtTime(value, context.currentTime, seconds);
  glide(tape.wow, 0.0028 * age);
  glide(tape.flutter, 0.00035 * age);
  glide(tape.warm, 0.55 * age);
  glide(tape.clean, 1 - 0.55 * age);
  glide(tape.cutoff, 20_000 * 0.3 ** age);
  glide(tape.hiss, isPlaying ? 1.5 * hiss ** 1.5 : 0, 0.15);
  if (bit > 0) tape.crushed.connect(tape.output);
  glide(tape.crushed.gain, bit);
  glide(tape.whole, 1 - bit);

  const bits = Math.round(8 - 5 * bit);
  if (bits === tape.bits) return;
  tape.bits = bits;
  tape.crusher.curve = staircase(4096, 2 ** (bits - 1));
}
