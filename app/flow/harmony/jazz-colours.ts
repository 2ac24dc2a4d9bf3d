import type { JazzColours } from '../tables/music-styles';
import { plainestIntervals } from './chord-candidates';
import { chordCode } from './chord-codes';
import { modulo, pitchMask } from './pitch-sets';
import { memberAt, type RandomSource } from './weighted-choice';

interface Coloured {
  readonly intervals: readonly number[];
  readonly rotation?: number;
}

/** One chord code for each degree: sevenths, ninths, dominants that lead on, and what stands in for them. */
export function colourAsJazz(
  scale: readonly number[],
  degrees: readonly number[],
  colours: JazzColours,
  random: RandomSource,
): string[] {
  if (scale.length !== 7) {
    return degrees.map((degree) =>
      chordCode(pitchMask(plainestIntervals(scale, modulo(degree, scale.length)))),
    );
  }
  const codes: string[] = [];
  for (const place of degrees.keys()) {
    const { intervals, rotation } = colourOf(scale, degrees, place, colours, random) ?? {};
    const before = codes.at(-1);
    codes.push(intervals ? chordCode(pitchMask(intervals), rotation) : (before ?? chordCode(1)));
  }
  return codes;
}

/** Undefined where the chord before goes on. */
function colourOf(
  scale: readonly number[],
  degrees: readonly number[],
  place: number,
  colours: JazzColours,
  random: RandomSource,
): Coloured | undefined {
  const { dom = 0.7, ext = 0.5, m6 = 0.55, m9 = false, six = 0.5 } = colours;
  const { sus = 0, tri = 0, two7 = 0, pdim = 0 } = colours;
  const stepAt = (degree: number) => memberAt(scale, modulo(degree, 7));
  const interval = (degree: number, up: number) => modulo(stepAt(degree + up) - stepAt(degree), 12);
  const degreeAt = (at: number) => modulo(memberAt(degrees, at % degrees.length), 7);
  const chance = (probability: number) => random() < probability;
  const dominant = () => (chance(ext) ? [0, 2, 4, 7, 10] : [0, 4, 7, 10]);

  const degree = degreeAt(place);
  const next = degreeAt(place + 1);
  const before = place > 0 ? degreeAt(place - 1) : undefined;

  const passes = (pdim > 0 || two7 > 0) && degree === 0 && before === 0 && next === 1;
  if (passes && interval(0, 2) === 4 && interval(1, 2) === 3) {
    const draw = random();
    if (draw < pdim) return { intervals: [0, 3, 6, 9], rotation: 1 };
    if (draw < pdim + two7) return { intervals: dominant(), rotation: stepAt(1) };
  }
  if (degree === before) return undefined;
  const isMinorSecond = interval(1, 2) === 3 && interval(1, 4) === 7;
  if (two7 > 0 && degree === 1 && next === 4 && isMinorSecond && chance(two7 * 0.4)) {
    return { intervals: dominant() };
  }

  const second = interval(degree, 1);
  const third = interval(degree, 2);
  const fifth = interval(degree, 4);
  const seventh = interval(degree, 6);
  const leadsTo = modulo(stepAt(next) - stepAt(degree), 12);
  const nextIsMinor = interval(next, 2) === 3;
  const isDiminished = third === 3 && fifth === 6;
  const isDominant = (at: number) =>
    interval(at, 2) === 4 && interval(at, 4) === 7 && interval(at, 6) === 10;
  const staysMinor = third === 3 && (next === 4 || isDominant(next));
  const mayLead = leadsTo === 5 && next !== degree && !isDiminished && !staysMinor;

  if (isDominant(degree) || (mayLead && chance(degree === 4 ? 1 : degree === 0 ? dom / 3 : dom))) {
    let intervals = [0, 4, 7, 10];
    if (degree === 4 && !nextIsMinor && second === 2 && chance(sus)) intervals = [0, 2, 5, 7, 10];
    else if (nextIsMinor && (second === 1 || chance(0.45))) intervals = [0, 1, 4, 7, 10];
    else if (second === 2 && chance(ext)) intervals = [0, 2, 4, 7, 10];
    const hasSubstitute = tri > 0 && place > 0 && leadsTo === 5 && next !== degree;
    return hasSubstitute && chance(tri) ? { intervals: dominant(), rotation: 6 } : { intervals };
  }
  if (third === 4 && fifth === 8) return { intervals: [0, 4, 7, 11] };
  if (degree === 0 && third === 4) {
    if (chance(six)) return { intervals: chance(ext * 0.6) ? [0, 2, 4, 7, 9] : [0, 4, 7, 9] };
    return { intervals: chance(ext) ? [0, 2, 4, 7, 11] : [0, 4, 7, 11] };
  }
  if (degree === 0 && third === 3) {
    if (chance(m6)) return { intervals: [0, 3, 7, 9] };
    return { intervals: m9 && chance(ext * 0.6) ? [0, 2, 3, 7, seventh] : [0, 3, 7, seventh] };
  }
  const hasNinth = second === 2 && !isDiminished && chance(ext);
  return { intervals: [0, ...(hasNinth ? [2] : []), third, fifth, seventh] };
}
