import { simpleScales, simpleScaleSteps } from '../tables/named-scales';
import { plainestIntervals } from './chord-candidates';
import { chordCode, chordCodeIntervals, chordCodeTurn, chordName, toTriad } from './chord-codes';
import { majorSteps, modulo, pitchesOf, pitchMask, pitchName, scaleSteps } from './pitch-sets';
import { memberAt } from './weighted-choice';

/** The chord of a bar, or of half of one. */
export interface ChordRecord {
  readonly degree: number;
  readonly root: number;
  /** The notes' pitch classes, the root first. */
  readonly pitches: readonly number[];
  readonly name: string;
  /** Semitones from the root to what the bass plays as its fifth. */
  readonly fifth: number;
  /** The chord's code; simple chords have none. */
  readonly type?: string;
  /** What follows in the second half of the bar. */
  readonly mid?: ChordRecord;
}

/**
 * The chord of a degree: the one that a code names, if it stays in the scale, else the degree's plainest. `free`
 * also allows notes outside the scale and roots beside the degree.
 */
export function chordAtDegree(
  scaleId: string,
  keyRoot: number,
  degree: number,
  code: string | null,
  color: boolean,
  free = false,
): ChordRecord {
  const scale = scaleSteps(scaleId) ?? majorSteps;
  const place = modulo(degree, scale.length);
  const step = memberAt(scale, place);
  let intervals: readonly number[] = chordCodeIntervals(code ?? '');
  let rotation = free ? chordCodeTurn(code ?? '') : 0;
  const staysIn = pitchesOf(step, intervals).every((pitch) => scale.includes(pitch));
  if (intervals.length < 2 || (!free && !staysIn)) {
    intervals = plainestIntervals(scale, place);
    rotation = 0;
  }
  if (!color) intervals = toTriad(intervals);
  const root = modulo(keyRoot + step + rotation, 12);
  return {
    degree: place,
    root,
    pitches: pitchesOf(root, intervals),
    name: chordName(root, intervals),
    fifth: [7, 6, 8, 5].find((interval) => intervals.includes(interval)) ?? memberAt(intervals, 1),
    type: chordCode(pitchMask(intervals), rotation),
  };
}

/**
 * The triad of a degree in one of the simple scales, coloured by a word: "7", "9" or "sus". In other scales the
 * colour is a chord's code.
 */
export function simpleChord(
  scaleId: string,
  keyRoot: number,
  degree: number,
  color: string | null,
): ChordRecord {
  const family = simpleScales[scaleId];
  if (!family) return chordAtDegree(scaleId, keyRoot, degree, color, true);
  const steps = simpleScaleSteps[family];
  const place = modulo(degree, steps.length);
  const from = memberAt(steps, place);
  const up = (count: number) => {
    const to = place + count;
    return memberAt(steps, to % steps.length) + 12 * Math.floor(to / steps.length) - from;
  };
  // The fifth degree of a minor key is major, so that it leads home.
  const isMinorFifth = family === 'minor' && place === 4;
  let third = isMinorFifth ? 4 : up(2);
  const fifth = up(4);
  const root = modulo(keyRoot + from, 12);
  let name = pitchName(root) + (third === 3 ? (fifth === 6 ? '°' : 'm') : '');
  const more: number[] = [];
  if (fifth === 7) {
    if (color === '7') {
      const seventh = isMinorFifth ? 10 : up(6);
      more.push(seventh);
      name += seventh === 11 ? 'maj7' : '7';
    } else if (color === '9') {
      more.push(up(8));
      name += 'add9';
    } else if (color === 'sus' && up(3) === 5) {
      third = 5;
      name = `${pitchName(root)}sus4`;
    }
  }
  return { degree: place, root, pitches: pitchesOf(root, [0, third, fifth, ...more]), name, fifth };
}
