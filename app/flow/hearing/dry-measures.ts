import { modulo } from '../harmony/pitch-sets';
import { noteHz, type Samples } from '../instruments/signal-kit';
import { hearingRate } from './sound-measures';
import { powerSpectrum } from './spectrum';

/** A note with an attack, and when it must be heard, in seconds. */
export interface DueNote {
  readonly time: number;
  readonly midi: number;
}

/** What the song's notes should belong to for some time. */
export interface HarmonyStretch {
  readonly from: number;
  readonly to: number;
  /** Pitch classes. */
  readonly scale: readonly number[];
  readonly chord: readonly number[];
}

/** In ms, as the growths below are counted. */
const near = 10;
const far = 60;
const step = 5;

/** The share of notes that begin within 10 ms of their time. */
export const notesOnTime = (samples: Samples, notes: readonly DueNote[]): number =>
  notes.filter((note) => isOnTime(samples, note)).length / notes.length;

/** Whether hardly any moment around sees the note's partials grow more than its own time does. */
function isOnTime(samples: Samples, note: DueNote): boolean {
  const growths = growthsAround(samples, note);
  const middle = (growths.length - 1) / 2;
  const own = growths.slice(middle - near, middle + near + 1);
  return Math.max(...own) >= 0.8 * Math.max(...growths);
}

const attackSize = 1024;
const partials = 20;
const attackPowers = powerSpectrum(attackSize);

/** How much a note's partials grow, all together, in each ms from 60 before its time to 60 after it. */
function growthsAround(samples: Samples, { time, midi }: DueNote): number[] {
  const bins = Array.from({ length: partials }, (_, i) =>
    Math.round(((i + 1) * noteHz(midi) * attackSize) / hearingRate),
  ).filter((bin) => bin < attackSize / 2);
  const levels = Array.from({ length: 2 * (far + step) + 1 }, (_, ms) => {
    const middle = Math.round((time + (ms - far - step) / 1000) * hearingRate);
    const powers = attackPowers(samples, middle - attackSize / 2);
    // So that soft partials count, but noise doesn't.
    return bins.map((bin) => (powers[bin] ?? 0) ** 0.25);
  });
  return levels.slice(2 * step).map((after, ms) => {
    const before = levels[ms] ?? [];
    return after.reduce((sum, level, at) => sum + Math.max(0, level - (before[at] ?? 0)), 0);
  });
}

const pitchSize = 16_384;
const pitchPowers = powerSpectrum(pitchSize);
const lowestHz = 60;
const highestHz = 1500;

/**
 * The shares of energy that lie on notes of scale or chord, and on those of the chord. In the first half of a
 * stretch the chord before it still rings.
 */
export function energyInHarmony(
  samples: Samples,
  stretches: readonly HarmonyStretch[],
): { readonly scale: number; readonly chord: number } {
  let [all, inScale, inChord] = [0, 0, 0];
  for (const { from, to, scale, chord } of stretches) {
    const end = to * hearingRate - pitchSize;
    for (let at = Math.round(((from + to) / 2) * hearingRate); at <= end; at += pitchSize / 2) {
      for (const [pitch, power] of pitchClasses(pitchPowers(samples, at)).entries()) {
        all += power;
        if (chord.includes(pitch)) inChord += power;
        if (chord.includes(pitch) || scale.includes(pitch)) inScale += power;
      }
    }
  }
  return { scale: inScale / all, chord: inChord / all };
}

function pitchClasses(spectrum: Float64Array): number[] {
  const classes = Array.from({ length: 12 }, () => 0);
  const binHz = hearingRate / pitchSize;
  for (let bin = Math.ceil(lowestHz / binHz); bin * binHz < highestHz; bin += 1) {
    const pitch = modulo(Math.round(69 + 12 * Math.log2((bin * binHz) / 440)), 12);
    classes[pitch] = (classes[pitch] ?? 0) + (spectrum[bin] ?? 0);
  }
  return classes;
}

/** The times, in seconds, at which the wave jumps where no note begins. */
export function stepsIn(samples: Samples, beginnings: readonly number[]): number[] {
  const bends = samples.map((value, i) =>
    Math.abs(value - 2 * (samples[i - 1] ?? 0) + (samples[i - 2] ?? 0)),
  );
  const window = Math.round(0.001 * hearingRate);
  const peaks: number[] = [];
  for (let at = 0; at < bends.length; at += window) {
    peaks.push(bends.subarray(at, at + window).reduce((most, bend) => Math.max(most, bend), 0));
  }
  const begins = new Set(
    beginnings.flatMap((time) =>
      Array.from({ length: 31 }, (_, i) => Math.round(time * 1000) + i - 10),
    ),
  );
  return peaks.flatMap((peak, ms) => {
    if (peak < leastStep || begins.has(ms)) return [];
    const around = [
      ...peaks.slice(Math.max(0, ms - 12), Math.max(0, ms - 1)),
      ...peaks.slice(ms + 2, ms + 13),
    ];
    return peak > 8 * Math.max(...around) ? [ms / 1000] : [];
  });
}

const leastStep = 0.002;
