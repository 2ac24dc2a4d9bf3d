import { throughSection, type Samples, type Section } from '../instruments/signal-kit';
import { memberAt } from '../harmony/weighted-choice';
import { powerSpectrum } from './spectrum';

/** The rate of everything that is measured. */
export const hearingRate = 48_000;

/** Left and right, at `hearingRate`. */
export interface HeardSound {
  readonly left: Samples;
  readonly right: Samples;
}

export interface SoundFigures {
  /** BS.1770. */
  readonly lufs: number;
  /** In dBTP. */
  readonly truePeak: number;
  /** The power density of the octaves of `octaveHz`, in dB. */
  readonly octaves: readonly number[];
  /** What is lost when both sides become one, in dB. */
  readonly monoLoss: number;
}

const octaveHz = [125, 250, 500, 1000, 2000, 4000];

export const decibels = (power: number): number => 10 * Math.log10(Math.max(power, 1e-20));

export function measureSound(sound: HeardSound): SoundFigures {
  const mono = mixed(sound);
  const sides = (powerOf(sound.left) + powerOf(sound.right)) / 2;
  return {
    lufs: loudness(sound),
    truePeak: Math.max(truePeak(sound.left), truePeak(sound.right)),
    octaves: octaves(mono),
    monoLoss: decibels(sides) - decibels(powerOf(mono)),
  };
}

export const mixed = ({ left, right }: HeardSound): Samples =>
  left.map((value, frame) => (value + (right[frame] ?? 0)) / 2);

function powerOf(samples: Samples): number {
  let sum = 0;
  for (const value of samples) sum += value * value;
  return sum / samples.length;
}

/** How BS.1770 hears at 48,000 Hz: a shelf for the head, then a high-pass. */
const earSections: readonly Section[] = [
  [1.53512485958697, -2.69169618940638, 1.19839281085285, -1.69065929318241, 0.73248077421585],
  [1, -2, 1, -1.99004745483398, 0.99007225036621],
];

const blockSeconds = 0.4;

/** Blocks overlap by three quarters. Silence and what is 10 dB below the rest don't count. */
function loudness({ left, right }: HeardSound): number {
  const sides = [left, right].map((side) => earSections.reduce(throughSection, side));
  const frames = Math.floor(blockSeconds * hearingRate);
  const powers: number[] = [];
  for (let from = 0; from + frames <= left.length; from += frames / 4) {
    powers.push(sides.reduce((sum, side) => sum + powerOf(side.subarray(from, from + frames)), 0));
  }
  const lufs = (blocks: readonly number[]) => -0.691 + decibels(mean(blocks));
  const heard = powers.filter((power) => lufs([power]) > -70);
  const gate = lufs(heard) - 10;
  return lufs(heard.filter((power) => lufs([power]) > gate));
}

export const mean = (values: readonly number[]): number =>
  values.length === 0 ? 0 : values.reduce((sum, value) => sum + value, 0) / values.length;

/** Three points between each two samples, by a windowed sinc. */
const reach = 12;
const between = [0.25, 0.5, 0.75].map((offset) => {
  const weights = Array.from({ length: 2 * reach }, (_, i) => {
    const x = Math.PI * (i - reach + 1 - offset);
    return (Math.sin(x) / x) * Math.cos(x / (2 * reach)) ** 2;
  });
  const sum = weights.reduce((total, weight) => total + weight, 0);
  return weights.map((weight) => weight / sum);
});

/** The peak of the wave itself, which may lie between the samples. */
function truePeak(samples: Samples): number {
  let peak = 0;
  for (const value of samples) peak = Math.max(peak, Math.abs(value));
  // Between two small samples there is no large peak.
  const small = peak / 2;
  for (let frame = 0; frame < samples.length; frame += 1) {
    if (Math.abs(samples[frame] ?? 0) < small) continue;
    for (const weights of between) {
      let value = 0;
      for (let i = 0; i < weights.length; i += 1) {
        value += (weights[i] ?? 0) * (samples[frame + i - reach + 1] ?? 0);
      }
      peak = Math.max(peak, Math.abs(value));
    }
  }
  return 2 * decibels(peak);
}

const spectrumSize = 8192;

function octaves(samples: Samples): number[] {
  const powers = powerSpectrum(spectrumSize);
  const sums = octaveHz.map(() => 0);
  for (let from = 0; from + spectrumSize <= samples.length; from += spectrumSize) {
    const spectrum = powers(samples, from);
    for (const [place, hz] of octaveHz.entries()) {
      const low = Math.round((hz / Math.SQRT2 / hearingRate) * spectrumSize);
      const high = Math.round(((hz * Math.SQRT2) / hearingRate) * spectrumSize);
      const power = spectrum.subarray(low, high).reduce((sum, value) => sum + value, 0);
      sums[place] = (sums[place] ?? 0) + power / (high - low);
    }
  }
  return sums.map(decibels);
}

/** The straight line through the octaves: its slope in dB an octave, and how far the farthest lies off it. */
export function spectrumLine(levels: readonly number[]): {
  readonly slope: number;
  readonly farthest: number;
} {
  const middle = (levels.length - 1) / 2;
  const height = mean(levels);
  const across = levels.map((_, place) => place - middle);
  const slope =
    levels.reduce((sum, level, place) => sum + level * memberAt(across, place), 0) /
    across.reduce((sum, x) => sum + x * x, 0);
  const off = levels.map((level, place) =>
    Math.abs(level - height - slope * memberAt(across, place)),
  );
  return { slope, farthest: Math.max(...off) };
}

/** The share of samples that the clipper bent, if the song's volume was `volume`. */
export function bentShare({ left, right }: HeardSound, volume: number): number {
  const edge = 0.7 * volume;
  let bent = 0;
  for (const side of [left, right]) for (const value of side) if (Math.abs(value) > edge) bent += 1;
  return bent / (left.length + right.length);
}

/** The highest sample of a stretch of time, in dBFS. */
export function peakBetween({ left, right }: HeardSound, from: number, to: number): number {
  let peak = 0;
  for (const side of [left, right]) {
    const part = side.subarray(Math.round(from * hearingRate), Math.round(to * hearingRate));
    for (const value of part) peak = Math.max(peak, Math.abs(value));
  }
  return 2 * decibels(peak);
}
