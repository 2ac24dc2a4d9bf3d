import { namedScales, pitchNames, simpleScaleSteps } from '../tables/named-scales';
import { memberAt } from './weighted-choice';

/** The remainder that is never negative: of -1 in an octave it is 11. */
export const modulo = (value: number, size: number): number => ((value % size) + size) % size;

/** Bit i is set when a note i semitones above the root is in the set. */
export const pitchMask = (intervals: readonly number[]): number =>
  intervals.reduce((mask, interval) => mask | (1 << modulo(interval, 12)), 0);

export const pitchesOf = (root: number, intervals: readonly number[]): number[] =>
  intervals.map((interval) => modulo(root + interval, 12));

export const maskBits = (mask: number): number[] =>
  pitchNames.flatMap((_, pitch) => (mask & (1 << pitch) ? [pitch] : []));

/** The steps of a named scale, or of one that was made by hand ("m" and the mask); undefined for other texts. */
export function scaleSteps(id: string): readonly number[] | undefined {
  const named = namedScales.find((scale) => scale.id === id);
  if (named) return named.steps;
  if (!/^m[\da-f]{3}$/.test(id)) return undefined;
  const steps = maskBits(Number.parseInt(id.slice(1), 16) | 1);
  return steps.length < 3 ? undefined : steps;
}

export const majorSteps: readonly number[] = simpleScaleSteps.major;

export function scaleIdOf(pitches: readonly number[]): string {
  const mask = pitchMask(pitches) | 1;
  const named = namedScales.find(({ steps }) => pitchMask(steps) === mask);
  return named?.id ?? `m${hexMask(mask)}`;
}

export const hexMask = (mask: number): string => mask.toString(16).padStart(3, '0');

export const scaleTitle = (id: string): string =>
  namedScales.find((scale) => scale.id === id)?.name ?? `Custom ${scaleSteps(id)?.length ?? 0}`;

/** Of a pitch class, or of any note without its octave. */
export const pitchName = (pitch: number): string => memberAt(pitchNames, modulo(pitch, 12));

/** A name of a note, a chord or a scale as screens write it: "F♯m7". */
export const withSigns = (name: string): string => name.replaceAll('#', '♯');

/** 60 is "C4". */
export const noteName = (midi: number): string => `${pitchName(midi)}${Math.floor(midi / 12) - 1}`;
