import { clamp } from '~/base/numbers';

import type { RandomSource } from '../harmony/weighted-choice';
import type { DeviceId } from '../tables/device-names';
import { inRow, noiseBuffer, noiseLoop, send, soon, staircase } from './node-kit';

/** What all devices of a graph are made of. The buffers come with the first one that needs them. */
export interface DeviceMatter {
  readonly context: BaseAudioContext;
  readonly random: RandomSource;
  noise?: AudioBuffer;
  space?: AudioBuffer;
}

export interface DeviceChain {
  /**
   * Sets what the device's place on the board means: the hertz of a note or a cutoff, the seconds of an echo,
   * the steps of a crusher.
   */
  readonly tune: (value: number, time: number) => void;
  /** They sound until they are stopped. */
  readonly sources: readonly AudioScheduledSourceNode[];
}

type MakeChain = (matter: DeviceMatter, input: AudioNode, output: AudioNode) => DeviceChain;

interface Body {
  /** The pitches that ring, as multiples of the note, and how loud each is. */
  readonly partials: readonly (readonly [ratio: number, level: number])[];
  /** Seconds. */
  readonly ring: number;
  readonly direct: number;
  /** How much noise the input makes in it, so that it also rings on pitches that the input lacks. */
  readonly bow: number;
}

/** A body that rings on its own note, whatever sounds into it. */
const resonator =
  ({ partials, ring, direct, bow }: Body): MakeChain =>
  (matter, input, output) => {
    const { context, random } = matter;
    const touched = new GainNode(context);
    send(input, direct, touched);
    const bowed = new GainNode(context, { gain: 0 });
    input.connect(bowed.gain);
    matter.noise ??= noiseBuffer(context, random, { seconds: 2 });
    const noise = noiseLoop(context, matter.noise);
    noise.connect(bowed);
    send(bowed, bow * Math.sqrt(11_025 * Math.PI * ring), touched);

    const bands = partials.map(([ratio, level]) => {
      const band = new BiquadFilterNode(context, { type: 'bandpass' });
      inRow(touched, band, new GainNode(context, { gain: level }), output);
      return { band, ratio };
    });
    let known = 0;
    return {
      tune(hz, time) {
        if (hz === known) return;
        known = hz;
        for (const { band, ratio } of bands) {
          const frequency = Math.min(15_000, hz * ratio);
          band.frequency.setTargetAtTime(frequency, time, 0.012);
          band.Q.setTargetAtTime(clamp(Math.PI * frequency * ring, 8, 1500), time, 0.012);
        }
      },
      sources: [noise],
    };
  };

const echo: MakeChain = ({ context }, input, output) => {
  const line = new DelayNode(context, { maxDelayTime: 2.5 });
  inRow(input, line, output);
  const damping = new BiquadFilterNode(context, { type: 'lowpass', frequency: 3200 });
  inRow(line, damping, new GainNode(context, { gain: 0.48 }), line);
  let known = 0;
  return {
    tune(seconds, time) {
      const delay = Math.round(Math.min(2.4, seconds) * 1000) / 1000;
      if (delay === known) return;
      line.delayTime.setTargetAtTime(delay, time, known === 0 ? 0.001 : 0.03);
      known = delay;
    },
    sources: [],
  };
};

const room: MakeChain = (matter, input, output) => {
  const { context, random } = matter;
  const space = new ConvolverNode(context);
  const cutoff = new BiquadFilterNode(context, { type: 'lowpass', Q: 0.5 });
  inRow(input, space, cutoff, new GainNode(context, { gain: 3 }), output);
  soon(context, () => {
    matter.space ??= noiseBuffer(
      context,
      random,
      { seconds: 2.8, channels: 2 },
      (noise, passed) => noise * (1 - passed) ** 3,
    );
    space.buffer = matter.space;
  });
  return {
    tune: (hz, time) => cutoff.frequency.setTargetAtTime(clamp(hz, 200, 12_000), time, 0.05),
    sources: [],
  };
};

const filter: MakeChain = ({ context }, input, output) => {
  const cutoff = new BiquadFilterNode(context, { type: 'lowpass', Q: 7 });
  inRow(input, cutoff, output);
  return {
    tune: (hz, time) => cutoff.frequency.setTargetAtTime(clamp(hz, 80, 12_000), time, 0.02),
    sources: [],
  };
};

const ring: MakeChain = ({ context }, input, output) => {
  const product = new GainNode(context, { gain: 0 });
  inRow(input, product, output);
  const wave = new OscillatorNode(context);
  wave.connect(product.gain);
  wave.start();
  return {
    tune: (hz, time) => wave.frequency.setTargetAtTime(hz, time, 0.012),
    sources: [wave],
  };
};

const crush: MakeChain = ({ context }, input, output) => {
  const stairs = new WaveShaperNode(context);
  inRow(input, stairs, new BiquadFilterNode(context, { frequency: 6000 }), output);
  let known = 0;
  return {
    tune(steps) {
      if (steps === known) return;
      known = steps;
      stairs.curve = staircase(1024, steps);
    },
    sources: [],
  };
};

/** What each device does between its gate and its volume. */
export const deviceChains: Readonly<Record<DeviceId, MakeChain>> = {
  string: resonator({
    partials: [
      [1, 1],
      [2, 0.55],
      [3, 0.38],
      [4, 0.25],
      [5, 0.18],
    ],
    ring: 0.55,
    direct: 3,
    bow: 1.2,
  }),
  chime: resonator({
    partials: [
      [1, 1],
      [2.76, 0.7],
      [5.4, 0.45],
      [8.93, 0.3],
    ],
    ring: 0.8,
    direct: 3,
    bow: 1.2,
  }),
  tube: resonator({
    partials: [
      [1, 1],
      [3, 0.45],
      [5, 0.25],
    ],
    ring: 0.07,
    direct: 2,
    bow: 2.2,
  }),
  echo,
  room,
  filter,
  ring,
  crush,
};
