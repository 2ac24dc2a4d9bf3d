import { clamp } from '~/base/numbers';

import { vowels, type VowelWeights } from './speech-record';

/** What of a spectrum tells the vowel: its height at frequencies from 250 to 4,500 Hz, by equal ratios. */
const bandCount = 14;
const bands = Array.from({ length: bandCount }, (_, band) => 250 * 18 ** (band / (bandCount - 1)));

export const vowelTemplates: Readonly<Record<keyof VowelWeights, readonly number[]>> = {
  aa: [-0.48, -0.36, -0.19, 0.05, 0.35, 0.67, 0.92, 0.94, 0.66, 0.23, -0.25, -1.14, -1.11, -0.31],
  ih: [0.49, 0.55, 0.63, 0.72, 0.8, 0.81, 0.63, 0.13, -0.68, -1.43, -1.66, -1.28, 0.49, -0.19],
  ou: [0.16, 0.26, 0.4, 0.58, 0.79, 0.99, 1.04, 0.78, 0.13, -0.57, -0.88, -1.45, -1.72, -0.49],
  ee: [-0.39, -0.25, -0.06, 0.2, 0.49, 0.75, 0.81, 0.41, -0.45, -1.05, -0.24, 0.77, -0.34, -0.63],
  oh: [-0.34, -0.18, 0.05, 0.36, 0.75, 1.17, 1.47, 1.37, 0.67, -0.42, -1.2, -1.64, -1.84, -0.22],
};
/** How far voices lie from the templates. */
const spread = 0.6;

/** How far a voice of this loudness (root mean square of its samples) opens the mouth, from 0 to 1. */
export const mouthLevel = (rms: number): number =>
  rms <= 0 ? 0 : clamp((20 * Math.log10(rms) + 40) / 34, 0, 1);

/** How near an envelope is to each vowel. The weights add up to 1. */
export function vowelWeights(envelope: readonly number[]): VowelWeights {
  const distance = (template: readonly number[]) =>
    template.reduce((sum, height, band) => sum + (height - (envelope[band] ?? 0)) ** 2, 0);
  const scores = vowels.map((vowel) => -distance(vowelTemplates[vowel]) / spread);
  const best = Math.max(...scores);
  const shares = scores.map((score) => Math.exp(score - best));
  const sum = shares.reduce((whole, share) => whole + share, 0);
  const [aa = 0, ih = 0, ou = 0, ee = 0, oh = 0] = shares.map((share) => share / sum);
  return { aa, ih, ou, ee, oh };
}

/** What of the cepstrum is the mouth's; the rest is the voice's own tone. */
const lifter = 30;
const silence = -160;

/** The smoothed shape of a spectrum in dB at the bands, around 0. The count of its values is a power of two. */
export function cepstralEnvelope(spectrum: Float32Array, sampleRate: number): readonly number[] {
  const count = spectrum.length;
  const size = 2 * count;
  const real = new Float64Array(size);
  const imaginary = new Float64Array(size);
  for (let at = 0; at < count; at++) {
    const height = spectrum[at] ?? silence;
    real[at] = Number.isFinite(height) ? Math.max(silence, height) : silence;
    if (at > 0) real[size - at] = real[at] ?? 0;
  }
  real[count] = real[count - 1] ?? 0;

  fftInPlace(real, imaginary);
  real.fill(0, lifter, size - lifter + 1);
  imaginary.fill(0, lifter, size - lifter + 1);
  // The way back is the way there with the signs of the imaginary part turned.
  for (let at = 0; at < size; at++) imaginary[at] = -(imaginary[at] ?? 0);
  fftInPlace(real, imaginary);

  const heights = bands.map((frequency) => {
    const place = (frequency * size) / sampleRate;
    const below = Math.min(count - 2, Math.floor(place));
    const [from = 0, to = 0] = real.subarray(below, below + 2);
    return (from + (to - from) * (place - below)) / size;
  });
  const mean = heights.reduce((sum, height) => sum + height, 0) / bandCount;
  return heights.map((height) => (height - mean) / 10);
}

/** The discrete Fourier transform of complex values, whose count is a power of two. */
function fftInPlace(real: Float64Array, imaginary: Float64Array): void {
  const size = real.length;
  for (let from = 1, to = 0; from < size; from++) {
    let bit = size >> 1;
    for (; to & bit; bit >>= 1) to ^= bit;
    to ^= bit;
    if (from < to) {
      swap(real, from, to);
      swap(imaginary, from, to);
    }
  }
  const { cos, sin } = turnsOf(size);
  for (let span = 2; span <= size; span *= 2) {
    const half = span / 2;
    const step = size / span;
    for (let from = 0; from < size; from += span) {
      for (let turn = 0; turn < half; turn++) {
        const one = from + turn;
        const other = one + half;
        const x = cos[turn * step] ?? 0;
        const y = sin[turn * step] ?? 0;
        const otherX = real[other] ?? 0;
        const otherY = imaginary[other] ?? 0;
        const turnedX = otherX * x - otherY * y;
        const turnedY = otherX * y + otherY * x;
        real[other] = (real[one] ?? 0) - turnedX;
        imaginary[other] = (imaginary[one] ?? 0) - turnedY;
        real[one] = (real[one] ?? 0) + turnedX;
        imaginary[one] = (imaginary[one] ?? 0) + turnedY;
      }
    }
  }
}

let turns = { cos: new Float64Array(), sin: new Float64Array() };

/** Half a turn backwards in steps of a `size`th. The last size is kept: it is nearly always the same. */
function turnsOf(size: number): typeof turns {
  if (turns.cos.length !== size / 2) {
    const angles = Float64Array.from({ length: size / 2 }, (_, at) => (-2 * Math.PI * at) / size);
    turns = { cos: angles.map(Math.cos), sin: angles.map(Math.sin) };
  }
  return turns;
}

function swap(values: Float64Array, one: number, other: number): void {
  const value = values[one] ?? 0;
  values[one] = values[other] ?? 0;
  values[other] = value;
}
