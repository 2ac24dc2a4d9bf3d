import { clamp } from '~/base/numbers';

import { addPartial, cycle, fall, rise } from './note-curves';
import {
  biquadOnce,
  lcgNoise,
  normalizeLong,
  normalizeShort,
  noteHz,
  onePole,
  peakOf,
  render,
  silence,
  tau,
  twoPoles,
  type Samples,
} from './signal-kit';

interface StringOptions {
  /** Where it is plucked, as a share of its length. */
  readonly place: number;
  /** How much weaker each partial is than the one before. */
  readonly tilt: number;
  readonly base: number;
  readonly fall: number;
  readonly partials: number;
  readonly stiffness?: number;
  /** A second, weaker string, in cents. */
  readonly detune?: number;
}

/** A string as a sum of its partials. */
function additiveString(
  hz: number,
  sampleRate: number,
  seconds: number,
  options: StringOptions,
): Samples {
  const { place, tilt, base, partials, stiffness = 0.0003, detune = 0 } = options;
  const samples = silence(seconds, sampleRate);
  const strings = detune
    ? [
        { ratio: 1, level: 1 },
        { ratio: 2 ** (detune / 1200), level: 0.5 },
      ]
    : [{ ratio: 1, level: 1 }];
  for (const { ratio, level } of strings) {
    for (let k = 1; k <= partials; k += 1) {
      const partial = hz * ratio * k * Math.sqrt(1 + stiffness * k * k);
      if (partial > 0.45 * sampleRate) break;
      addPartial(samples, sampleRate, {
        hz: partial,
        level: (level * Math.abs(Math.sin(k * Math.PI * place))) / k ** tilt,
        decay: base + k ** 1.5 * options.fall,
        phase: 0.7 * k,
      });
    }
  }
  return samples;
}

interface Loop {
  readonly bright: number;
  readonly decayScale: number;
  readonly seed: number;
}

/** A string as noise that goes round and loses its highs. */
function pluckedString(
  hz: number,
  sampleRate: number,
  frames: number,
  { bright, decayScale, seed }: Loop,
): Samples {
  const period = Math.max(2, Math.round(sampleRate / hz - 0.5));
  const loss = clamp((0.998 - (hz / 4000) * 0.01) * decayScale, 0.97, 0.9992);
  const samples: Samples = new Float32Array(frames);
  const pluck = samples.subarray(0, period);
  const noise = lcgNoise(seed);
  let soft = 0;
  let sum = 0;
  for (let frame = 0; frame < pluck.length; frame += 1) {
    soft += bright * (noise() - soft);
    pluck[frame] = soft;
    sum += soft;
  }
  for (let frame = 0; frame < pluck.length; frame += 1) {
    pluck[frame] = (pluck[frame] ?? 0) - sum / pluck.length;
  }
  for (let frame = period; frame < frames; frame += 1) {
    const last = samples[frame - period] ?? 0;
    samples[frame] = loss * 0.5 * (last + (samples[Math.max(0, frame - period - 1)] ?? 0));
  }
  return withoutOffset(samples, sampleRate);
}

function withoutOffset(samples: Samples, sampleRate: number): Samples {
  const keep = 1 - (tau * 20) / sampleRate;
  let [before, out] = [0, 0];
  return samples.map((value) => {
    out = value - before + keep * out;
    before = value;
    return out;
  });
}

/** Adds the fundamental to a string whose attack came out weak. */
function bodyBoost(samples: Samples, sampleRate: number, hz: number, ratio: number): Samples {
  const from = Math.floor(0.01 * sampleRate);
  const attack = samples.subarray(from, Math.floor(0.09 * sampleRate));
  const power = attack.reduce((sum, value) => sum + value * value, 0) / (attack.length || 1);
  const wanted = peakOf(samples) * ratio;
  if (wanted === 0 || power >= wanted * wanted) return samples;
  const level = 1.3 * Math.sqrt(wanted * wanted - power);
  const omega = (tau * hz) / sampleRate;
  return samples.map((value, frame) => {
    const time = frame / sampleRate;
    const body = Math.sin(omega * frame) + 0.35 * Math.sin(2 * omega * frame + 1);
    return value + body * level * rise(time, 0.003) * fall(time, 2.5 + hz / 400);
  });
}

/** The box that a string is fixed to, as one resonance. */
function soundBox(sampleRate: number, hz: number, radius: number): (x: number) => number {
  const turn = 2 * radius * Math.cos((tau * hz) / sampleRate);
  let [now, before] = [0, 0];
  return (x) => {
    const next = x * (1 - radius) + turn * now - radius * radius * before;
    before = now;
    now = next;
    return now;
  };
}

const fadedIn = (samples: Samples, sampleRate: number, seconds: number): Samples =>
  samples.map((value, frame) => value * rise(frame / sampleRate, seconds));

/** Noise in the first moments, as loud as `level` at first. */
function addTouch(
  samples: Samples,
  sampleRate: number,
  seconds: number,
  noise: () => number,
  level: number,
): void {
  const frames = Math.floor(seconds * sampleRate);
  for (let frame = 0; frame < frames; frame += 1) {
    samples[frame] = (samples[frame] ?? 0) + noise() * level * (1 - frame / frames);
  }
}

export const pluckedStrings = {
  /** A guitar whose strings are damped at once. */
  cut(midi: number, sampleRate: number): Samples {
    const options = { place: 0.12, tilt: 0.85, base: 2.2, fall: 0.45, partials: 22, detune: 7 };
    const string = fadedIn(
      additiveString(noteHz(midi), sampleRate, 1.1, options),
      sampleRate,
      0.0015,
    );
    return normalizeShort(biquadOnce(string, sampleRate, 'pk', 2600, 1, 3), sampleRate);
  },

  finger(midi: number, sampleRate: number): Samples {
    const options = { place: 0.22, tilt: 1.15, base: 1.6, fall: 0.5, partials: 18 };
    return normalizeShort(
      fadedIn(additiveString(noteHz(midi), sampleRate, 1.4, options), sampleRate, 0.002),
      sampleRate,
    );
  },

  nylon(midi: number, sampleRate: number): Samples {
    const hz = noteHz(midi);
    const string = additiveString(hz, sampleRate, 1.9, {
      place: 0.29,
      tilt: 1.22,
      base: 1.5 + hz / 700,
      fall: 0.5,
      partials: 16,
      stiffness: 0.00012,
    });
    const draw = lcgNoise(midi * 29 + 3);
    let soft = 0;
    addTouch(
      string,
      sampleRate,
      0.012,
      () => (soft += 0.25 * (draw() - soft)),
      0.5 * peakOf(string),
    );
    const deep = biquadOnce(fadedIn(string, sampleRate, 0.003), sampleRate, 'pk', 105, 1.2, 3);
    return normalizeShort(biquadOnce(deep, sampleRate, 'pk', 210, 1.4, 2.5), sampleRate);
  },

  slap(midi: number, sampleRate: number): Samples {
    const isHigh = midi >= 45;
    const hz = noteHz(midi);
    const string = additiveString(hz, sampleRate, 1.2, {
      ...(isHigh
        ? { place: 0.07, tilt: 0.7, base: 3, fall: 0.55, partials: 28 }
        : { place: 0.1, tilt: 0.85, base: 2.2, fall: 0.38, partials: 26 }),
      stiffness: 0.0004,
    });
    const peak = peakOf(string);
    const thump = isHigh ? { level: 0.4, decay: 2.6 } : { level: 0.85, decay: 1.8 };
    addPartial(string, sampleRate, { hz, level: peak * thump.level, decay: thump.decay, phase: 0 });
    const noise = lcgNoise(midi * 41 + 5);
    addTouch(string, sampleRate, isHigh ? 0.006 : 0.004, noise, isHigh ? 0.9 : 0.6);
    const [edge, boost] = isHigh ? [2800, 5] : [1800, 3];
    return normalizeShort(
      biquadOnce(fadedIn(string, sampleRate, 0.001), sampleRate, 'pk', edge, 1.2, boost),
      sampleRate,
    );
  },

  /** A bass string. */
  bstring(midi: number, sampleRate: number): Samples {
    const hz = noteHz(midi);
    const smooth = twoPoles(sampleRate);
    return loopNote(
      hz,
      sampleRate,
      1.5,
      { bright: 0.3, decayScale: 1, seed: 9001 },
      (string, body, time) => {
        const soft = smooth(string, hz * (2.2 + 7 * fall(time, 16)));
        return (1.4 * soft + 0.5 * body * rise(time, 0.006)) * fall(time, 2.4);
      },
    );
  },

  harp(midi: number, sampleRate: number): Samples {
    const hz = noteHz(midi);
    const smooth = onePole(sampleRate);
    const loop = { bright: 0.5, decayScale: 1.0012, seed: 1357 };
    return loopNote(hz, sampleRate, 3.2, loop, (string, body, time) => {
      const soft = smooth(string, hz * (3 + 9 * fall(time, 10)));
      return (soft + 0.5 * body * rise(time, 0.004)) * fall(time, 1.1);
    });
  },

  pizz(midi: number, sampleRate: number): Samples {
    const hz = noteHz(midi);
    const smooth = twoPoles(sampleRate);
    const loop = { bright: 0.42, decayScale: 0.985, seed: 2468 };
    return loopNote(hz, sampleRate, 0.7, loop, (string, body, time) => {
      const soft = smooth(string, hz * (2.6 + 8 * fall(time, 22)));
      return (1.3 * soft + 0.45 * body * rise(time, 0.003)) * fall(time, 6);
    });
  },

  guitar(midi: number, sampleRate: number): Samples {
    const hz = noteHz(midi);
    const smooth = onePole(sampleRate);
    const box = soundBox(sampleRate, 170, 0.96);
    const frames = Math.floor(1.6 * sampleRate);
    const string = pluckedString(hz, sampleRate, frames, {
      bright: 0.36,
      decayScale: 0.997,
      seed: 8642,
    });
    const guitar = string.map((value, frame) => {
      const time = frame / sampleRate;
      const soft = smooth(value, hz * (3 + 10 * fall(time, 14)));
      return (soft + 1.2 * box(soft)) * fall(time, 1.4);
    });
    return normalizeLong(bodyBoost(guitar, sampleRate, hz, 0.4), sampleRate);
  },

  /** A lute: two strings for each note. */
  pluck(midi: number, sampleRate: number): Samples {
    const hz = noteHz(midi);
    const frames = Math.floor(2.6 * sampleRate);
    const first = pluckedString(hz, sampleRate, frames, { bright: 0.32, decayScale: 1, seed: 777 });
    const near = hz * 2 ** (3 / 1200);
    const second = pluckedString(near, sampleRate, frames, {
      bright: 0.28,
      decayScale: 1,
      seed: 4243,
    });
    const box = soundBox(sampleRate, 210, 0.97);
    const lute = first.map((value, frame) => {
      const both = value + 0.85 * (second[frame] ?? 0);
      return both + 1.6 * box(both);
    });
    return normalizeLong(lute, sampleRate);
  },
};

/** A plucked string beside a sine of its pitch. */
function loopNote(
  hz: number,
  sampleRate: number,
  seconds: number,
  loop: Loop,
  mix: (string: number, body: number, time: number) => number,
): Samples {
  const string = pluckedString(hz, sampleRate, Math.floor(seconds * sampleRate), loop);
  const phase = cycle();
  const note = render(seconds, sampleRate, (time, frame) =>
    mix(string[frame] ?? 0, Math.sin(tau * phase(hz / sampleRate)), time),
  );
  return normalizeLong(note, sampleRate);
}
