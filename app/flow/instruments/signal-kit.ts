import type { RandomSource } from '../harmony/weighted-choice';

/** One channel of sound at the rate it was made for. */
export type Samples = Float32Array<ArrayBuffer>;

export const tau = 2 * Math.PI;

/** 69 is the A of 440 Hz. */
export const noteHz = (midi: number): number => 440 * 2 ** ((midi - 69) / 12);

export const silence = (seconds: number, sampleRate: number): Samples =>
  new Float32Array(Math.floor(seconds * sampleRate));

/** Calls `sample` for each moment in turn, with the seconds since the note began. */
export function render(
  seconds: number,
  sampleRate: number,
  sample: (time: number, frame: number) => number,
): Samples {
  const samples = silence(seconds, sampleRate);
  for (let frame = 0; frame < samples.length; frame += 1) {
    samples[frame] = sample(frame / sampleRate, frame);
  }
  return samples;
}

/** Noise from -1 to 1, the same for the same seed. */
export function lcgNoise(seed: number): RandomSource {
  let state = seed;
  return () => {
    // Formed as a float of 64 bits: the rounding belongs to the sound.
    state = (state * 1_103_515_245 + 12_345) & 2_147_483_647;
    return (state / 2_147_483_647) * 2 - 1;
  };
}

/** Brings the peak to 0.9 and fades both ends; changes the samples themselves. */
export const normalizeShort = (samples: Samples, sampleRate: number): Samples =>
  normalize(samples, Math.floor(sampleRate * 0.0015), Math.floor(sampleRate * 0.05));

/** As `normalizeShort`, with longer fades. */
export const normalizeLong = (samples: Samples, sampleRate: number): Samples =>
  normalize(samples, Math.floor(sampleRate * 0.002), Math.floor(sampleRate * 0.08));

function normalize(samples: Samples, attack: number, longestRelease: number): Samples {
  const gain = 0.9 / (peakOf(samples) || 0.9);
  const release = Math.min(Math.floor(samples.length / 4), longestRelease);
  for (const [frame, value] of samples.entries()) {
    const rise = frame < attack ? frame / attack : 1;
    const left = samples.length - frame;
    samples[frame] = value * gain * rise * (left < release ? left / release : 1);
  }
  return samples;
}

export function peakOf(samples: Samples): number {
  let peak = 0;
  for (const value of samples) peak = Math.max(peak, Math.abs(value));
  return peak;
}

/** A second-order section: band-pass ("bp"), high-pass ("hp") or peaking equaliser ("pk"). */
export function biquadOnce(
  samples: Samples,
  sampleRate: number,
  type: 'bp' | 'hp' | 'pk',
  hz: number,
  q: number,
  gainDb = 0,
): Samples {
  return throughSection(
    samples,
    coefficients(type, Math.min(hz, 0.45 * sampleRate) / sampleRate, q, gainDb),
  );
}

/** The peaking equaliser, in place. */
export function peakEq(
  samples: Samples,
  sampleRate: number,
  hz: number,
  gainDb: number,
  q: number,
): void {
  samples.set(biquadOnce(samples, sampleRate, 'pk', hz, q, gainDb));
}

/** The coefficients of a second-order section, `a0` being 1. */
export type Section = readonly [b0: number, b1: number, b2: number, a1: number, a2: number];

function coefficients(
  type: 'bp' | 'hp' | 'pk',
  cycles: number,
  q: number,
  gainDb: number,
): Section {
  const cosine = Math.cos(tau * cycles);
  const alpha = Math.sin(tau * cycles) / (2 * q);
  if (type === 'pk') {
    const boost = 10 ** (gainDb / 40);
    const a0 = 1 + alpha / boost;
    const a1 = (-2 * cosine) / a0;
    return [(1 + alpha * boost) / a0, a1, (1 - alpha * boost) / a0, a1, (1 - alpha / boost) / a0];
  }
  const a0 = 1 + alpha;
  const poles = [(-2 * cosine) / a0, (1 - alpha) / a0] as const;
  if (type === 'bp') return [alpha / a0, 0, -alpha / a0, ...poles];
  const edge = (1 + cosine) / 2 / a0;
  return [edge, -2 * edge, edge, ...poles];
}

/** Filters from a silent state into new samples. */
export function throughSection(samples: Samples, [b0, b1, b2, a1, a2]: Section): Samples {
  const result = new Float32Array(samples.length);
  let [x1, x2, y1, y2] = [0, 0, 0, 0];
  for (const [frame, x] of samples.entries()) {
    const y = b0 * x + b1 * x1 + b2 * x2 - a1 * y1 - a2 * y2;
    result[frame] = y;
    x2 = x1;
    x1 = x;
    y2 = y1;
    y1 = y;
  }
  return result;
}

/** A smoothing stage, whose cutoff may change with every sample. Above a fifth of the rate it stays there. */
export function onePole(sampleRate: number): (x: number, cutoff: number) => number {
  let y = 0;
  return (x, cutoff) => {
    y += (1 - Math.exp((-tau * Math.min(cutoff, 0.2 * sampleRate)) / sampleRate)) * (x - y);
    return y;
  };
}

/** Two such stages in a row. `highest` is the share of the rate at which the cutoff stays. */
export function twoPoles(sampleRate: number, highest = 0.2): (x: number, cutoff: number) => number {
  let a = 0;
  let b = 0;
  return (x, cutoff) => {
    const k = 1 - Math.exp((-tau * Math.min(cutoff, highest * sampleRate)) / sampleRate);
    a += k * (x - a);
    b += k * (a - b);
    return b;
  };
}

/** What takes the corner out of a jump at phase 0, so that high notes don't alias. */
function polyBlep(phase: number, step: number): number {
  if (phase < step) {
    const after = phase / step;
    return 2 * after - after * after - 1;
  }
  if (phase > 1 - step) {
    const before = (phase - 1) / step;
    return before * before + 2 * before + 1;
  }
  return 0;
}

/** For a phase of 0 to 1 that moves on by `step` with each sample. */
export const blepSaw = (phase: number, step: number): number =>
  2 * phase - 1 - polyBlep(phase, step);

export const blepSquare = (phase: number, step: number): number =>
  blepSaw(phase, step) - blepSaw((phase + 0.5) % 1, step);

const metalHz = [313, 448, 532, 667, 791, 1047];

/** Six squares that don't fit together, and some noise. */
function metal(
  sampleRate: number,
  frames: number,
  ratio: number,
  seed: number,
  noise: number,
): Samples {
  const draw = lcgNoise(seed);
  const phases = metalHz.map((_, place) => (place * 0.37) % 1);
  const samples = new Float32Array(frames);
  for (let frame = 0; frame < frames; frame += 1) {
    let sum = 0;
    for (const [place, hz] of metalHz.entries()) {
      const phase = phases[place] ?? 0;
      sum += phase < 0.5 ? 1 : -1;
      phases[place] = (phase + (hz * ratio) / sampleRate) % 1;
    }
    samples[frame] = sum / metalHz.length + noise * draw();
  }
  return samples;
}

/** The body of hats and rides. */
export function metallicNoise(
  sampleRate: number,
  frames: number,
  ratio: number,
  highPass: number,
  seed: number,
): Samples {
  const once = biquadOnce(
    metal(sampleRate, frames, ratio, seed, 0.45),
    sampleRate,
    'hp',
    highPass,
    0.7,
  );
  return biquadOnce(once, sampleRate, 'hp', highPass, 0.7);
}

/** A softer kind, for the drum machines. */
export function metallicNoiseOnePole(
  sampleRate: number,
  frames: number,
  ratio: number,
  highPass: number,
  seed: number,
): Samples {
  const samples = metal(sampleRate, frames, ratio, seed, 0.3);
  return highPassOnce(highPassOnce(samples, sampleRate, highPass), sampleRate, highPass);
}

function highPassOnce(samples: Samples, sampleRate: number, hz: number): Samples {
  const keep = Math.exp((-tau * hz) / sampleRate);
  let before = 0;
  let y = 0;
  return samples.map((x) => {
    y = keep * (y + x - before);
    before = x;
    return y;
  });
}
