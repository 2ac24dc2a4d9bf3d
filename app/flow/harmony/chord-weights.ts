import type { ChordWeights } from '../tables/chord-types';
import type { RootMotion } from '../tables/named-progressions';
import { chordTypeOf } from './chord-codes';
import { modulo, pitchMask } from './pitch-sets';

/** A chord that a scale can hold. */
export interface ChordCandidate {
  readonly degree: number;
  /** Its root above the tonic. */
  readonly step: number;
  readonly intervals: readonly number[];
  readonly mask: number;
  /** Its notes above the tonic. */
  readonly pitches: readonly number[];
}

export interface WeightedChord extends ChordCandidate {
  readonly weight: number;
}

/** For notes above the root, 0 to 11 and ascending. Tension, 0 to 1, forgives odd and dissonant chords. */
export function chordWeight(intervals: readonly number[], set: ChordWeights, tension = 0): number {
  const count = (...some: number[]) => some.filter((at) => intervals.includes(at)).length;
  const strictness = 1 - set.tens * tension;
  return (
    (set.size[intervals.length] ?? 0) *
    (count(3, 4) ? 1 : set.noThird) *
    (count(7) ? 1 : set.noFifth) *
    set.sev ** count(10, 11) *
    set.ext ** count(2, 5, 9) *
    set.alt ** count(1, 6, 8) *
    (isQuartal(intervals) ? set.quart : 1) *
    (chordTypeOf(pitchMask(intervals)) ? 1 : set.odd ** strictness) *
    Math.exp(-set.diss * strictness * dissonance(intervals))
  );
}

const isQuartal = (intervals: readonly number[]): boolean =>
  intervals.length >= 3 && intervals.every((_, step) => intervals.includes((step * 5) % 12));

/** By the distance of two notes, at most half an octave. */
const harshness = new Map([
  [1, 0.6],
  [6, 0.35],
  [2, 0.15],
]);

function dissonance(intervals: readonly number[]): number {
  let sum = 0;
  for (const [place, low] of intervals.entries()) {
    for (const high of intervals.slice(place + 1)) {
      sum += harshness.get(pitchDistance(low, high)) ?? 0;
    }
  }
  return sum;
}

const pitchDistance = (a: number, b: number): number => {
  const up = modulo(a - b, 12);
  return Math.min(up, 12 - up);
};

/** How likely a chord follows another: by its root's move, by common notes and by how little voices move. */
export function moveWeight(from: ChordCandidate, to: WeightedChord, motion: RootMotion): number {
  if (from.degree === to.degree && from.mask === to.mask) return 0;
  const shared = to.pitches.filter((pitch) => from.pitches.includes(pitch)).length;
  const isSame = from.pitches.length === to.pitches.length && shared === to.pitches.length;
  return (
    (motion.root[modulo(to.step - from.step, 12)] ?? 0) *
    to.weight *
    (1 + 0.35 * shared) *
    Math.exp(-0.12 * voiceDistance(from.pitches, to.pitches)) *
    (isSame ? 0.05 : 1) *
    (to.step === 0 ? motion.home : 1)
  );
}

const voiceDistance = (a: readonly number[], b: readonly number[]): number =>
  (nearestSum(a, b) + nearestSum(b, a)) / 2;

const nearestSum = (from: readonly number[], to: readonly number[]): number =>
  from.reduce((sum, x) => sum + Math.min(...to.map((y) => pitchDistance(x, y))), 0);

/** How strongly a chord wants to go home. */
export function cadencePull({ step, pitches }: ChordCandidate, motion: RootMotion): number {
  if (step === 0) return 0;
  const leads = pitches.includes(11) || pitches.includes(1);
  return (motion.root[modulo(12 - step, 12)] ?? 0) * (leads ? 1.6 : 1);
}
