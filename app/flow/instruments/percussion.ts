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
function brushNoise(
  sampleRate: number,
  seed: number,
  highPass: number,
  smoothing: number,
): () => number {
  const noise = lcgNoise(seed);
  const keep = Math.exp((-tau * highPass) / sampleRate);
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
  clap(_midi: number, sampleRate: number): Samples {
    const noise = lcgNoise(31_337);
    const burst = (time: number, start: number, level: number, rate: number) =>
      time < start ? 0 : level * fall(time - start, rate);
    const clap = render(0.38, sampleRate, (time) => {
      const hands =
        burst(time, 0, 1, 260) + burst(time, 0.009, 1, 260) + burst(time, 0.018, 1, 260);
      return noise() * (hands + burst(time, 0.027, 0.7, 22));
    });
    return normalizeLong(biquadOnce(clap, sampleRate, 'bp', 1250, 1.6), sampleRate);
  },

  rim(_midi: number, sampleRate: number): Samples {
    const noise = lcgNoise(4711);
    const rim = render(0.09, sampleRate, (time) => {
      const wood = 0.8 * sine(time, 820) + 0.6 * sine(time, 1900) + 0.2 * sine(time, 3300);
      return wood * fall(time, 85) + 0.5 * noise() * fall(time, 600);
    });
    return normalizeShort(biquadOnce(rim, sampleRate, 'hp', 400, 0.7), sampleRate);
  },

  shaker(_midi: number, sampleRate: number): Samples {
    const noise = lcgNoise(9091);
    const shaker = render(
      0.11,
      sampleRate,
      (time) => noise() * (time < 0.008 ? time / 0.008 : fall(time - 0.008, 48)),
    );
    return normalizeShort(
      biquadOnce(biquadOnce(shaker, sampleRate, 'hp', 3800, 0.7), sampleRate, 'bp', 6500, 0.8),
      sampleRate,
    );
  },

  ride(_midi: number, sampleRate: number): Samples {
    const seconds = 2.4;
    const metal = metallicNoiseOnePole(
      sampleRate,
      Math.floor(seconds * sampleRate),
      1.9,
      3200,
      777,
    );
    const noise = lcgNoise(99);
    let soft = 0;
    const ride = render(seconds, sampleRate, (time, frame) => {
      soft += 0.55 * ((metal[frame] ?? 0) - soft);
      const bell = 0.5 * sine(time, 2480) + 0.3 * sine(time, 3730) + 0.15 * sine(time, 5210);
      return (
        soft * (0.9 * fall(time, 16) + 0.32 * fall(time, 1.6)) +
        0.12 * bell * fall(time, 3.2) +
        0.35 * noise() * fall(time, 380)
      );
    });
    return normalizeLong(ride, sampleRate);
  },

  /** The hi-hat closed by foot. */
  chick(_midi: number, sampleRate: number): Samples {
    const seconds = 0.14;
    const metal = metallicNoiseOnePole(
      sampleRate,
      Math.floor(seconds * sampleRate),
      2.6,
      5200,
      313,
    );
    const noise = lcgNoise(7);
    let [upper, lower] = [0, 0];
    const chick = render(seconds, sampleRate, (time, frame) => {
      upper += 0.3 * (noise() - upper);
      lower += 0.1 * (upper - lower);
      const close = (metal[frame] ?? 0) * fall(time, 48) + 0.9 * (upper - lower) * fall(time, 75);
      return close * rise(time, 0.002);
    });
    return normalizeLong(chick, sampleRate);
  },

  brush(_midi: number, sampleRate: number): Samples {
    const noise = brushNoise(sampleRate, 5150, 1800, 0.4);
    return normalizeLong(
      render(0.24, sampleRate, (time) => noise() * rise(time, 0.004) * fall(time, 21)),
      sampleRate,
    );
  },

  sweep(_midi: number, sampleRate: number): Samples {
    const noise = brushNoise(sampleRate, 6060, 1200, 0.22);
    const sweep = render(0.62, sampleRate, (time) => {
      const stroke = Math.sin(Math.PI * rise(time, 0.62)) ** 1.6;
      return noise() * stroke * (1 + 0.25 * sine(time, 7));
    });
    return normalizeLong(sweep, sampleRate);
  },
};
