import { usualChordWeights, type ChordWeights } from '../tables/chord-types';
import {
  usualProgressionRules,
  usualRootMotion,
  type NamedProgression,
  type ProgressionRules,
  type RootMotion,
} from '../tables/named-progressions';
import type { Weights } from '../tables/weights';
import { plainestIntervals, weightedChords } from './chord-candidates';
import { chordCode } from './chord-codes';
import { cadencePull, moveWeight, type WeightedChord } from './chord-weights';
import { modulo, pitchesOf, pitchMask } from './pitch-sets';
import { memberAt, weightedChoice, weightedKey, type RandomSource } from './weighted-choice';

interface ProgressionEntry {
  readonly degree: number;
  readonly type: string;
}

interface MadeProgression {
  readonly entries: readonly ProgressionEntry[];
  /** The name of the form that it follows; "" for a free one. */
  readonly form: string;
}

export interface ProgressionWishes {
  /** Bars; 0 leaves the length free. */
  readonly target?: number;
  readonly harm?: ChordWeights;
  readonly prog?: Partial<ProgressionRules>;
  /** Whether a named form may be taken. */
  readonly forms?: boolean;
  readonly color?: boolean;
  readonly slow?: boolean;
  readonly tension?: number;
}

export function makeProgression(
  scale: readonly number[],
  wishes: ProgressionWishes,
  random: RandomSource,
): MadeProgression {
  const { target = 0, harm = usualChordWeights, color = true, tension = 0 } = wishes;
  const rules: ProgressionRules = { ...usualProgressionRules, ...wishes.prog };
  const motion: RootMotion = { ...usualRootMotion, ...rules.motion };
  const candidates = weightedChords(scale, harm, color, tension);

  const form = wishes.forms ? drawForm(scale, rules, random) : undefined;
  if (form) {
    const { name, degrees } = form;
    const count = target || degrees.length;
    // The form's end falls on the progression's end.
    const offset = modulo(-count, degrees.length);
    const wanted = Array.from({ length: count }, (_, bar) =>
      memberAt(degrees, (offset + bar) % degrees.length),
    );
    return {
      entries: realizeDegrees(scale, wanted, candidates, motion, random).map(entryOf),
      form: name,
    };
  }

  const chords = [firstChord(scale, candidates, random)];
  const length = drawLength(target, wishes.slow ?? false, rules.hold, random);
  const hasCadence = target > 0 && rules.end !== 'none' && length > 1;
  while (chords.length < (hasCadence ? length - 1 : length)) {
    const last = memberAt(chords, chords.length - 1);
    chords.push(weightedChoice(candidates, (chord) => moveWeight(last, chord, motion), random));
  }
  if (hasCadence) chords.push(cadenceChord(chords, candidates, rules.end, motion, random));
  const held = target > 0 ? fillBars(chords, target, random) : holdSome(chords, rules.hold, random);
  return { entries: held.map(entryOf), form: '' };
}

const entryOf = ({ degree, mask }: WeightedChord): ProgressionEntry => ({
  degree,
  type: chordCode(mask),
});

function drawForm(
  scale: readonly number[],
  { forms, formP }: ProgressionRules,
  random: RandomSource,
): NamedProgression | undefined {
  if (!forms || scale.length !== 7) return undefined;
  const family = scale.includes(4) && !scale.includes(3) ? forms.major : forms.minor;
  if (family.length === 0 || random() >= formP) return undefined;
  return weightedChoice(family, ({ w: weight }) => weight, random);
}

/** Chooses a chord for each degree, so that the voices move little. */
export function realizeDegrees(
  scale: readonly number[],
  degrees: readonly number[],
  candidates: readonly WeightedChord[],
  motion: RootMotion,
  random: RandomSource,
): WeightedChord[] {
  const chords: WeightedChord[] = [];
  for (const wanted of degrees) {
    const degree = modulo(wanted, scale.length);
    const previous = chords.at(-1);
    chords.push(previous?.degree === degree ? previous : chordOn(degree, previous));
  }
  return chords;

  function chordOn(degree: number, previous: WeightedChord | undefined): WeightedChord {
    const there = candidates.filter((chord) => chord.degree === degree);
    if (there.length === 0) return plainChord(scale, degree);
    const weight = previous
      ? (chord: WeightedChord) => moveWeight(previous, chord, motion) || chord.weight * 0.1
      : firstWeight;
    return weightedChoice(there, weight, random);
  }
}

const firstWeight = ({ weight, intervals }: WeightedChord): number =>
  intervals.includes(7) ? 2 * weight : weight;

function plainChord(scale: readonly number[], degree: number): WeightedChord {
  const intervals = plainestIntervals(scale, degree);
  const step = memberAt(scale, degree);
  return {
    degree,
    step,
    intervals,
    mask: pitchMask(intervals),
    pitches: pitchesOf(step, intervals),
    weight: 1,
  };
}

function firstChord(
  scale: readonly number[],
  candidates: readonly WeightedChord[],
  random: RandomSource,
): WeightedChord {
  const onTonic = candidates.filter(({ degree }) => degree === 0);
  const withTonic = candidates.filter(({ pitches }) => pitches.includes(0));
  const first = onTonic.length > 0 ? onTonic : withTonic;
  return first.length > 0 ? weightedChoice(first, firstWeight, random) : plainChord(scale, 0);
}

/** How many different chords, by the bars to fill. */
function drawLength(target: number, slow: boolean, hold: number, random: RandomSource): number {
  const draw = (table: Weights<number>) => Number(weightedKey(table, random));
  if (target <= 0) return draw({ 2: 1, 3: 2, 4: 4, 5: 1.5, 6: 1 });
  const isBusy = !slow && hold < 0.2;
  if (target <= 4) {
    return Math.min(
      target,
      draw(slow ? { 2: 3, 3: 1 } : isBusy ? { 3: 1, 4: 5 } : { 2: 1, 3: 2, 4: 4 }),
    );
  }
  const table = slow
    ? { 3: 2, 4: 2 }
    : isBusy
      ? { 4: 2, 5: 2, 6: 3, 8: 1 }
      : { 3: 1, 4: 3, 5: 2, 6: 2 };
  return Math.min(target, draw(table));
}

/** A chord that wants to go home, where the progression begins again. */
function cadenceChord(
  chords: readonly WeightedChord[],
  candidates: readonly WeightedChord[],
  end: ProgressionRules['end'],
  motion: RootMotion,
  random: RandomSource,
): WeightedChord {
  const last = memberAt(chords, chords.length - 1);
  const away = candidates.filter(({ step }) => step !== 0);
  if (away.length === 0) return last;
  const pull = (chord: WeightedChord) =>
    end === 'IV'
      ? (chord.step === 5 ? 4 : 0.3) * (chord.pitches.includes(0) ? 1.3 : 1)
      : cadencePull(chord, motion) ** motion.pull;
  return weightedChoice(away, (chord) => moveWeight(last, chord, motion) * pull(chord), random);
}

function fillBars(
  chords: readonly WeightedChord[],
  bars: number,
  random: RandomSource,
): WeightedChord[] {
  const held = [...chords];
  while (held.length < bars) {
    const place =
      random() < 0.3 ? 0 : random() < 0.3 ? held.length - 1 : Math.floor(random() * held.length);
    held.splice(place, 0, memberAt(held, place));
  }
  return held;
}

/** Kept pieces have no more bars than this, but for those with a band. */
const mostBars = 8;

/** Lets some bars last twice as long, for progressions of any length. */
export function holdSome<Bar>(bars: readonly Bar[], hold: number, random: RandomSource): Bar[] {
  const held: Bar[] = [];
  for (const bar of bars) {
    held.push(bar);
    if (held.length < 7 && random() < hold) held.push(bar);
  }
  return held.slice(0, mostBars);
}
