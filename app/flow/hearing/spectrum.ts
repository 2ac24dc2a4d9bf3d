import { tau, type Samples } from '../instruments/signal-kit';

/** Gives the power of each frequency of a stretch of `size` samples, a power of two. */
export type PowerSpectrum = (samples: Samples, from: number) => Float64Array;

/** Bin `i` stands for the frequency `i * rate / size`; a sine of full scale has the power 1. */
export function powerSpectrum(size: number): PowerSpectrum {
  const window = Float64Array.from(
    { length: size },
    (_, i) => 0.5 - 0.5 * Math.cos((tau * i) / size),
  );
  const cosines = Float64Array.from({ length: size / 2 }, (_, i) => Math.cos((tau * i) / size));
  const sines = Float64Array.from({ length: size / 2 }, (_, i) => -Math.sin((tau * i) / size));
  const places = reversedBits(size);
  const re = new Float64Array(size);
  const im = new Float64Array(size);
  // Half of the window's mean, squared: what the window leaves of a sine.
  const full = (size / 4) ** 2;

  return (samples, from) => {
    for (let i = 0; i < size; i += 1) {
      re[places[i] ?? 0] = (samples[from + i] ?? 0) * (window[i] ?? 0);
    }
    im.fill(0);
    transform(re, im, cosines, sines);
    const powers = new Float64Array(size / 2);
    for (let i = 0; i < powers.length; i += 1) {
      powers[i] = ((re[i] ?? 0) ** 2 + (im[i] ?? 0) ** 2) / full;
    }
    return powers;
  };
}

function reversedBits(size: number): Uint32Array {
  const bits = Math.log2(size);
  return Uint32Array.from({ length: size }, (_, i) => {
    let reversed = 0;
    for (let bit = 0; bit < bits; bit += 1) reversed = (reversed << 1) | ((i >> bit) & 1);
    return reversed;
  });
}

/** The fast Fourier transform of samples that stand in the order of their reversed bits. */
function transform(
  re: Float64Array,
  im: Float64Array,
  cosines: Float64Array,
  sines: Float64Array,
): void {
  const size = re.length;
  for (let half = 1; half < size; half *= 2) {
    const stride = size / (2 * half);
    for (let start = 0; start < size; start += 2 * half) {
      for (let i = 0; i < half; i += 1) {
        const [low, high] = [start + i, start + i + half];
        const [cosine, sine] = [cosines[i * stride] ?? 0, sines[i * stride] ?? 0];
        const [highRe, highIm] = [re[high] ?? 0, im[high] ?? 0];
        const [lowRe, lowIm] = [re[low] ?? 0, im[low] ?? 0];
        const turnedRe = highRe * cosine - highIm * sine;
        const turnedIm = highRe * sine + highIm * cosine;
        re[low] = lowRe + turnedRe;
        im[low] = lowIm + turnedIm;
        re[high] = lowRe - turnedRe;
        im[high] = lowIm - turnedIm;
      }
    }
  }
}
