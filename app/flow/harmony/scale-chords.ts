import { SIMPLE_SCALE, SIMPLE_STEPS } from '../tables/named-scales';
import { defaultChordIvs } from './chord-candidates';
import { chordCode, chordCodeIvs, chordCodeRot, chordName, toTriad } from './chord-codes';
import { majorSteps, modulo, pcMask, pcsOf, pitchName, scaleSteps } from './pitch-sets';
import { memberAt } from './weighted-choice';

/** The chord of a bar, or of half of one. */
export interface ChordRecord {
  readonly deg: number;
  readonly root: number;
  /** The notes' pitch classes, the root first. */
  readonly pcs: readonly number[];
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
  const deg = modulo(degree, scale.length);
  const step = memberAt(scale, deg);
  let ivs: readonly number[] = chordCodeIvs(code ?? '');
  let rotation = free ? chordCodeRot(code ?? '') : 0;
  const staysIn = pcsOf(step, ivs).every((pitch) => scale.includes(pitch));
  if (ivs.length < 2 || (!free && !staysIn)) {
    ivs = defaultChordIvs(scale, deg);
    rotation = 0;
  }
  if (!color) ivs = toTriad(ivs);
  const root = modulo(keyRoot + step + rotation, 12);
  return {
    deg,
    root,
    pcs: pcsOf(root, ivs),
    name: chordName(root, ivs),
    fifth: [7, 6, 8, 5].find((interval) => ivs.includes(interval)) ?? memberAt(ivs, 1),
    type: chordCode(pcMask(ivs), rotation),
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
  const family = SIMPLE_SCALE[scaleId];
  if (!family) return chordAtDegree(scaleId, keyRoot, degree, color, true);
  const steps = SIMPLE_STEPS[family];
  const deg = modulo(degree, steps.length);
  const from = memberAt(steps, deg);
  const up = (count: number) => {
    const to = deg + count;
    return memberAt(steps, to % steps.length) + 12 * Math.floor(to / steps.length) - from;
  };
  // The fifth degree of a minor key is major, so that it leads home.
  const isMinorFifth = family === 'minor' && deg === 4;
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
  return { deg, root, pcs: pcsOf(root, [0, third, fifth, ...more]), name, fifth };
}
