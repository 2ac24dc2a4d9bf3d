import { fnv1a, mulberry32 } from '~/base/seeded-draws';

import { chordCodeIntervals } from '../harmony/chord-codes';
import { chordWeight } from '../harmony/chord-weights';
import { colourAsJazz } from '../harmony/jazz-colours';
import { majorSteps, scaleSteps } from '../harmony/pitch-sets';
import { makeProgression } from '../harmony/progressions';
import { chordAtDegree } from '../harmony/scale-chords';
import type { LabFlags } from '../song/device-choices';
import type { SongDraws } from '../song/song-draws';
import type { SongState } from '../song/song-records';
import { namedProgressions } from '../tables/named-progressions';
import { simpleScales } from '../tables/named-scales';
import type { Weights } from '../tables/weights';
import { hasColours, pendulum } from './bar-chords';
import { drawNamed, pendulumDegrees, walkDegrees } from './degree-walks';
import { halfHarmProgression, songProgression } from './phrase-forms';

interface Degrees {
  readonly prog: readonly number[];
  readonly prog2?: readonly number[];
  readonly name?: string;
  /** The chords' codes, where they were chosen with the degrees. */
  readonly kinds?: readonly string[];
}

/** Gives the song another progression, of `target` bars (0: as many as it likes). Composed songs take 16. */
export function newProgression(
  song: SongState,
  draws: SongDraws,
  target: number,
  lab: Pick<LabFlags, 'pendulum'>,
): SongState {
  const free = { ...song, hand: false };
  const { prog, prog2 = [], name = '', kinds } = drawDegrees(free, draws, target, lab);
  return colourChords({ ...free, prog, prog2, progName: name }, draws, kinds);
}

function drawDegrees(
  song: SongState,
  draws: SongDraws,
  target: number,
  lab: Pick<LabFlags, 'pendulum'>,
): Degrees {
  const { char, scale } = song;
  const steps = stepsOfScale(song);
  const slow = char?.slowHarm ?? false;
  if (char?.song) {
    const isMajor = steps.includes(4) && !steps.includes(3);
    const forms = char.prog?.forms?.[isMajor ? 'major' : 'minor'] ?? [];
    if (!char.halfHarm) return { prog: songProgression(forms, isMajor, draws.random) };
    const degrees = halfHarmProgression(forms, isMajor, draws.random);
    return {
      prog: degrees.filter((_, half) => half % 2 === 0),
      prog2: degrees.filter((_, half) => half % 2 === 1),
    };
  }
  if (pendulum(song, lab)) {
    return { prog: pendulumDegrees({ scale, target, slow }, draws), name: '시계추' };
  }
  const family = simpleScales[scale];
  if (!family || char?.prog) {
    const { entries, form } = makeProgression(
      steps,
      {
        target,
        ...(char?.harm && { harm: char.harm }),
        ...(char?.prog && { prog: char.prog }),
        forms: true,
        color: hasColours(song),
        slow,
      },
      draws.random,
    );
    return {
      prog: entries.map(({ degree }) => degree),
      kinds: entries.map(({ type }) => type),
      name: form,
    };
  }
  if (family === 'major' || family === 'minor') {
    const { name, degrees } = drawNamed(namedProgressions[family], target, draws);
    return { prog: degrees, name };
  }
  return { prog: walkDegrees({ scale, target, slow }, draws) };
}

const stepsOfScale = ({ scale }: SongState): readonly number[] => scaleSteps(scale) ?? majorSteps;

/** Colours the song's chords. `kinds` are codes that came with the progression. */
export function colourChords(
  song: SongState,
  draws: SongDraws,
  kinds?: readonly string[],
): SongState {
  const { char, scale, root, prog, prog2 } = song;
  if (kinds?.length === prog.length) return { ...song, cols: kinds, cols2: [] };
  if (char?.jazz && prog2.length > 0 && prog2.length === prog.length) {
    const halves = jazzCodes(prog.flatMap((degree, bar) => [degree, prog2[bar] ?? degree]));
    return {
      ...song,
      cols: halves.filter((_, half) => half % 2 === 0),
      cols2: halves.filter((_, half) => half % 2 === 1),
    };
  }
  if (char?.jazz) return { ...song, cols: jazzCodes(prog), cols2: [] };
  if (!simpleScales[scale] || char?.prog) {
    const typeOf = (degree: number) => chordAtDegree(scale, root, degree, null, false).type ?? null;
    return { ...song, cols: prog.map(typeOf), cols2: [] };
  }
  return { ...song, cols: colourWords(song, draws), cols2: [] };

  /** Drawn from the song number and the chords themselves: the same progression always has the same colours. */
  function jazzCodes(degrees: readonly number[]): string[] {
    const random = mulberry32(fnv1a(`${song.seed}|${scale}|${degrees.join(',')}`));
    return colourAsJazz(stepsOfScale(song), degrees, char?.jazz ?? {}, random);
  }
}

function colourWords(song: SongState, { pickByWeight }: SongDraws): (string | null)[] {
  const { prog } = song;
  const words: (string | null)[] = [];
  for (const [bar, degree] of prog.entries()) {
    if (bar > 0 && degree === prog[bar - 1]) {
      words.push(words[bar - 1] ?? null);
    } else if (degree === 6) {
      words.push(null);
    } else {
      const isCadence = degree === 4 && bar === prog.length - 1;
      const word = pickByWeight(
        isCadence ? { none: 1, 7: 2.5, sus: 1 } : colourWeights(song, degree),
      );
      words.push(word === 'none' ? null : word);
    }
  }
  return words;
}

function colourWeights({ char }: SongState, degree: number): Weights {
  const harm = char?.harm;
  if (!harm) return { none: 4, 7: 3, 9: 1.5, sus: degree === 4 ? 1.2 : 0.4 };
  const weightOf = (...types: readonly string[]) =>
    types.reduce((sum, type) => sum + chordWeight(chordCodeIntervals(type), harm), 0);
  return {
    none: weightOf('M', 'm') / 2,
    7: weightOf('7', 'maj7', 'm7') / 2,
    9: weightOf('add9', 'madd9') / 2,
    sus: weightOf('sus4') * (degree === 4 ? 1 : 0.35),
  };
}
