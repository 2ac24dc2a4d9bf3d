import { clamp } from '~/base/numbers';

import type { Traits } from '../people/servant-record';
import { longingFor, missedNow, warmthGap, type Bond } from './bond-steps';
import { traitHalf } from './traits';

/** How a servant may go on with the talk, and how much more or less it leans to it. */
type Leanings<Move extends string> = Readonly<Record<Move, number>>;

/** Factors from the character of the moment. */
export function traitMoveLean(
  traits: Traits,
): Leanings<'react' | 'opine' | 'self' | 'ask' | 'tease' | 'remember' | 'wild'> {
  const e = traitHalf(traits, 'e');
  const a = traitHalf(traits, 'a');
  const c = traitHalf(traits, 'c');
  const o = traitHalf(traits, 'o');
  return {
    react: (1 - 0.4 * e) * (1 + 0.2 * a),
    opine: (1 + 0.4 * e) * (1 - 0.3 * a),
    self: 1 + 0.6 * e,
    ask: (1 + 0.4 * a) * (1 + 0.2 * o),
    tease: 1 - 0.7 * a,
    remember: 1 + 0.3 * a,
    wild: (1 + 0.6 * o) * (1 - 0.4 * c),
  };
}

/** Weights of moves that only some characters have. */
export const traitExtraMoves = (
  traits: Traits,
): Leanings<'oppose' | 'cheer' | 'fret' | 'tidy'> => ({
  oppose: 1.8 * Math.max(0, -traitHalf(traits, 'a')),
  cheer: 1.5 * Math.max(0, traitHalf(traits, 'a')),
  fret: 1.5 * Math.max(0, traitHalf(traits, 'n')),
  tidy: 1.2 * Math.max(0, traitHalf(traits, 'c')),
});

/** Added to the weight that a held thought needs to be voiced in a full reply. */
export const fullBeatOffset = (traits: Traits): number => -1.5 * traitHalf(traits, 'e');

/** Taken from what a thought needs to be voiced unasked. */
export const speakEase = (traits: Traits): number => 0.4 * traitHalf(traits, 'e');

const closeness = (stage: number) => clamp(stage / 4, 0, 1);

/** Factors from the stage of the bond. */
export function stageLean(stage: number): Leanings<'react' | 'ask' | 'self' | 'opine'> {
  const x = closeness(stage);
  return { react: 1.1 - 0.2 * x, ask: 1.4 - 0.6 * x, self: 0.5 + 0.9 * x, opine: 0.8 + 0.4 * x };
}

/** The same where the user needs comfort. */
export function comfortLean(stage: number): Leanings<'ask' | 'self' | 'tease'> {
  const x = closeness(stage);
  return { ask: 1.3 - 0.4 * x, self: 0.5 + 0.9 * x, tease: 0.6 + 0.8 * x };
}

/** Factors from what has grown in the bond. */
export const bondLean = ({
  affection,
  respect,
}: Bond): Leanings<'remember' | 'self' | 'tease'> => ({
  remember: 1 + 0.6 * affection,
  self: 1 + 0.3 * affection,
  tease: 1 - 0.5 * respect,
});

/** Weights of moves that only a bond brings. */
export function bondExtraMoves(
  bond: Bond,
  now: number,
  neuroticism: number,
): Leanings<'fond' | 'cheer' | 'reassure'> {
  const unsure = neuroticism > 0 ? Math.max(missedNow(bond, now), warmthGap(bond)) : 0;
  return {
    fond: (0.9 * Math.max(0, bond.affection - 0.2)) / 0.8,
    cheer: 0.8 * bond.respect,
    reassure: 1.2 * bond.affection * neuroticism * unsure,
  };
}

/** How much an absence adds to a worried servant's wish to look in on the user. */
export const checkInPull = ({ affection, seen }: Bond, now: number, neuroticism: number): number =>
  seen === 0 ? 0 : 0.2 * neuroticism * longingFor(affection, now - seen);
