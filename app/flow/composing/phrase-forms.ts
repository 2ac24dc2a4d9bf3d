import { memberAt, weightedChoice, type RandomSource } from '../harmony/weighted-choice';
import type { NamedProgression } from '../tables/named-progressions';

/** The 16 bars of a composed song: two phrases that belong together, one that answers, and the close. */
export function songProgression(
  forms: readonly NamedProgression[],
  isMajor: boolean,
  random: RandomSource,
): number[] {
  const usual = isMajor ? [0, 5, 3, 4] : [0, 5, 6, 0];
  const [first, second] = drawTwo(forms, usual, (degrees) => degrees.slice(0, 4), random);
  const half = (form: readonly number[]) => [...form.slice(0, 3), 4];
  const [opening, onward, third = 4] = first;
  const full = [opening ?? 0, onward ?? 0, [1, 3, 4, 6].includes(third) ? third : 4, 0];
  return [...half(first), ...full, ...half(awayFromHome(second)), ...full];
}

/** The same with two chords a bar: 32 degrees. */
export function halfHarmProgression(
  forms: readonly NamedProgression[],
  isMajor: boolean,
  random: RandomSource,
): number[] {
  const usual = isMajor ? [3, 4, 2, 5, 3, 4, 0, 0] : [0, 6, 5, 4, 0, 6, 5, 4];
  const eight = (degrees: readonly number[]) =>
    degrees.length < 8
      ? degrees.slice(0, 4).flatMap((degree) => [degree, degree])
      : degrees.slice(0, 8);
  const [first, second] = drawTwo(forms, usual, eight, random);
  const open = (form: readonly number[]) => [...form.slice(0, 7), 4];
  const close = [...first.slice(0, 5), 4, 0, 0];
  return [...open(first), ...close, ...open(awayFromHome(second)), ...close];
}

/** Two forms that begin differently. */
function drawTwo(
  forms: readonly NamedProgression[],
  usual: readonly number[],
  cut: (degrees: readonly number[]) => readonly number[],
  random: RandomSource,
): [first: readonly number[], second: readonly number[]] {
  const startOf = (degrees: readonly number[]) => degrees.slice(0, 4).join();
  const draw = (excluded?: string) => {
    const fitting = forms.filter(
      ({ degrees }) => degrees.length >= 4 && startOf(degrees) !== excluded,
    );
    return fitting.length > 0
      ? weightedChoice(fitting, ({ w: weight }) => weight, random).degrees
      : undefined;
  };
  const first = draw();
  const second = draw(startOf(first ?? usual));
  return [first ? cut(first) : usual, second ? cut(second) : usual];
}

/** The answer doesn't begin on the tonic. */
const awayFromHome = (form: readonly number[]): number[] =>
  memberAt(form, 0) === 0 ? [3, ...form.slice(1)] : [...form];
