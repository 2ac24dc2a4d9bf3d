import { usualChordWeights, type ChordWeights } from '../tables/chord-types';
import { chordWeight, type ChordCandidate, type WeightedChord } from './chord-weights';
import { modulo, pitchesOf, pitchMask } from './pitch-sets';

const subsetsOfScales = new Map<number, readonly ChordCandidate[]>();

/** Every chord of two to five notes on every degree. The list is shared: it is not to be changed. */
export function chordSubsets(scale: readonly number[]): readonly ChordCandidate[] {
  const key = pitchMask(scale);
  const known = subsetsOfScales.get(key);
  if (known) return known;
  const candidates = scale.flatMap((step, degree) => {
    const above = scale.map((other) => modulo(other - step, 12)).filter((up) => up > 0);
    above.sort((a, b) => a - b);
    return subsets(above).map((others): ChordCandidate => {
      const intervals = [0, ...others];
      return {
        degree,
        step,
        intervals,
        mask: pitchMask(intervals),
        pitches: pitchesOf(step, intervals),
      };
    });
  });
  subsetsOfScales.set(key, candidates);
  return candidates;
}

/** Those of one to four members, ordered as numbers whose bits name the members. */
function subsets(members: readonly number[]): number[][] {
  const found: number[][] = [];
  for (let bits = 1; bits < 2 ** members.length; bits += 1) {
    const subset = members.filter((_, place) => bits & (1 << place));
    if (subset.length <= 4) found.push(subset);
  }
  return found;
}

const weighted = new WeakMap<ChordWeights, Map<string, readonly WeightedChord[]>>();

/** The chords that a song may use. Without colour they have three notes at most. The list is shared. */
export function weightedChords(
  scale: readonly number[],
  set: ChordWeights,
  color: boolean,
  tension: number,
): readonly WeightedChord[] {
  const rounded = Math.round(tension * 10) / 10;
  const key = [pitchMask(scale), color, rounded].join('|');
  const ofSet = weighted.get(set) ?? new Map<string, readonly WeightedChord[]>();
  weighted.set(set, ofSet);
  const known = ofSet.get(key);
  if (known) return known;
  const chords = chordSubsets(scale)
    .filter(({ intervals }) => color || intervals.length <= 3)
    .map((chord) => ({ ...chord, weight: chordWeight(chord.intervals, set, rounded) }));
  const least = 0.001 * Math.max(...chords.map(({ weight }) => weight));
  const likely = chords.filter(({ weight }) => weight > least);
  ofSet.set(key, likely);
  return likely;
}

const defaults = new Map<string, readonly number[]>();

/** The plainest chord of a degree. */
export function plainestIntervals(scale: readonly number[], degree: number): readonly number[] {
  const key = `${pitchMask(scale)}|${degree}`;
  const known = defaults.get(key);
  if (known) return known;
  let best: readonly number[] = [0];
  let bestWeight = Number.NEGATIVE_INFINITY;
  for (const { degree: on, intervals } of chordSubsets(scale)) {
    if (on !== degree || intervals.length > 3) continue;
    const weight = chordWeight(intervals, usualChordWeights);
    if (weight > bestWeight) [best, bestWeight] = [intervals, weight];
  }
  defaults.set(key, best);
  return best;
}
