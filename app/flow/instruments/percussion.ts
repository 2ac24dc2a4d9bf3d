import { fall, rise, sine } from './note-curves';
import {
  biquadOnce,
  lcgNoise,
  metallicNoiseOnePole,
  normalizeLong,
  normalizeShort,
  render,
  tau,
  type Samples,
} from './signal-kit';

/** Noise without its lows, for brushes. */
function brushNoise(sr: number, seed: number, highPass: number, smoothing: number): () => number {
  const noise = lcgNoise(seed);
  const keep = Math.exp((-tau * highPass) / sr);
  let [before, high, soft] = [0, 0, 0];
  return () => {
    const now = noise();
    high = keep * (high + now - before);
    before = now;
    soft += smoothing * (high - soft);
    return soft;
  };
}

/** Single sounds of drum lines, which know no note. */
export const percussion = {
  clap(_midi: number, sr: number): Samples {
    const noise = lcgNoise(31_337);
    const burst = (t: number, start: number, level: number, rate: number) =>
      t < start ? 0 : level * fall(t - start, rate);
    const clap = render(0.38, sr, (t) => {
      const hands = burst(t, 0, 1, 260) + burst(t, 0.009, 1, 260) + burst(t, 0.018, 1, 260);
      return noise() * (hands + burst(t, 0.027, 0.7, 22));
    });
    return normalizeLong(biquadOnce(clap, sr, 'bp', 1250, 1.6), sr);
  },

  rim(_midi: number, sr: number): Samples {
    const noise = lcgNoise(4711);
    const rim = render(0.09, sr, (t) => {
      const wood = 0.8 * sine(t, 820) + 0.6 * sine(t, 1900) + 0.2 * sine(t, 3300);
      return wood * fall(t, 85) + 0.5 * noise() * fall(t, 600);
    });
    return normalizeShort(biquadOnce(rim, sr, 'hp', 400, 0.7), sr);
  },

  shaker(_midi: number, sr: number): Samples {
    const noise = lcgNoise(9091);
    const shaker = render(0.11, sr, (t) => noise() * (t < 0.008 ? t / 0.008 : fall(t - 0.008, 48)));
    return normalizeShort(
      biquadOnce(biquadOnce(shaker, sr, 'hp', 3800, 0.7), sr, 'bp', 6500, 0.8),
      sr,
    );
  },

  ride(_midi: number, sr: number): Samples {
    const seconds = 2.4;
    const metal = metallicNoiseOnePole(sr, Math.floor(seconds * sr), 1.9, 3200, 777);
    const noise = lcgNoise(99);
    let soft = 0;
    const ride = render(seconds, sr, (t, frame) => {
      soft += 0.55 * ((metal[frame] ?? 0) - soft);
      const bell = 0.5 * sine(t, 2480) + 0.3 * sine(t, 3730) + 0.15 * sine(t, 5210);
      return (
        soft * (0.9 * fall(t, 16) + 0.32 * fall(t, 1.6)) +
        0.12 * bell * fall(t, 3.2) +
        0.35 * noise() * fall(t, 380)
      );
    });
    return normalizeLong(ride, sr);
  },

  /** The hi-hat closed by foot. */
  chick(_midi: number, sr: number): Samples {
    const seconds = 0.14;
    const metal = metallicNoiseOnePole(sr, Math.floor(seconds * sr), 2.6, 5200, 313);
    const noise = lcgNoise(7);
    let [upper, lower] = [0, 0];
    const chick = render(seconds, sr, (t, frame) => {
      upper += 0.3 * (noise() - upper);
      lower += 0.1 * (upper - lower);
      const close = (metal[frame] ?? 0) * fall(t, 48) + 0.9 * (upper - lower) * fall(t, 75);
      return close * rise(t, 0.002);
    });
    return normalizeLong(chick, sr);
  },

  brush(_midi: number, sr: number): Samples {
    const noise = brushNoise(sr, 5150, 1800, 0.4);
    return normalizeLong(
      render(0.24, sr, (t) => noise() * rise(t, 0.004) * fall(t, 21)),
      sr,
    );
  },

  sweep(_midi: number, sr: number): Samples {
    const noise = brushNoise(sr, 6060, 1200, 0.22);
    const sweep = render(0.62, sr, (t) => {
      const stroke = Math.sin(Math.PI * rise(t, 0.62)) ** 1.6;
      return noise() * stroke * (1 + 0.25 * sine(t, 7));
    });
    return normalizeLong(sweep, sr);
  },
};
