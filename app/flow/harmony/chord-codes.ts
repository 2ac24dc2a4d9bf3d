import { chordTypes, type ChordType } from '../tables/chord-types';
import { hexMask, maskBits, modulo, pitchesOf, pitchMask, pitchName } from './pitch-sets';

/**
 * A chord as songs store it: "c", the mask of its notes above the root, and after "^" by how many semitones the
 * root lies above the scale's degree. The ids of `chordTypes` are read as well.
 */
const code = /^c([\da-f]{3})(?:\^([1-9ab]))?$/;

export const isChordCode = (text: string): boolean => code.test(text);

export function chordCode(mask: number, rotation = 0): string {
  const turn = modulo(rotation, 12);
  return `c${hexMask(mask | 1)}${turn ? `^${turn.toString(16)}` : ''}`;
}

/** 0 for a text that names no chord. */
export function chordCodeMask(text: string): number {
  const type = chordTypes.find(({ id }) => id === text);
  if (type) return pitchMask(type.intervals);
  const digits = code.exec(text)?.[1];
  return digits === undefined ? 0 : Number.parseInt(digits, 16) | 1;
}

export const chordCodeTurn = (text: string): number =>
  Number.parseInt(code.exec(text)?.[2] ?? '0', 16);

const typesByMask = new Map<number, ChordType>();
for (const type of [...chordTypes].reverse()) typesByMask.set(pitchMask(type.intervals), type);

export const chordTypeOf = (mask: number): ChordType | undefined => typesByMask.get(mask);

export function chordName(root: number, intervals: readonly number[]): string {
  const type = chordTypeOf(pitchMask(intervals));
  if (type) return pitchName(root) + type.suffix;
  const pitches = pitchesOf(root, intervals);
  return (
    (pitches.length === 3 && triadName(pitches, root)) || `[${pitches.map(pitchName).join(' ')}]`
  );
}

const triadSuffix = new Map([
  ['4 7', ''],
  ['3 7', 'm'],
  ['3 6', '°'],
  ['4 8', '+'],
  ['2 7', 'sus2'],
  ['5 7', 'sus4'],
  ['4 6', '(♭5)'],
]);

/** Names an inversion after its real root: "C/E". */
function triadName(pitches: readonly number[], bass: number): string | undefined {
  for (const root of [bass, ...pitches.filter((pitch) => pitch !== bass)]) {
    const others = pitches
      .filter((pitch) => pitch !== root)
      .map((pitch) => modulo(pitch - root, 12));
    const suffix = triadSuffix.get(others.sort((a, b) => a - b).join(' '));
    if (suffix === undefined) continue;
    return pitchName(root) + suffix + (root === bass ? '' : `/${pitchName(bass)}`);
  }
  return undefined;
}

const triadOrder = [7, 3, 4, 6, 8, 5, 2, 10, 11, 9, 1];

/** The root and the two notes that say most about the chord. */
export function toTriad(intervals: readonly number[]): readonly number[] {
  if (intervals.length <= 3) return intervals;
  const kept = triadOrder.filter((interval) => intervals.includes(interval)).slice(0, 2);
  return [0, ...kept].sort((a, b) => a - b);
}

/** The chord's notes above its root; none for a text that names no chord. */
export const chordCodeIntervals = (text: string): number[] => maskBits(chordCodeMask(text));
