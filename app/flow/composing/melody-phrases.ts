import { modulo } from '../harmony/pitch-sets';
import type { ChordRecord } from '../harmony/scale-chords';
import { weightedKey, type RandomSource } from '../harmony/weighted-choice';
import type { RhythmNote } from '../song/song-events';
import { eitherWay, type MelodicFrame } from './melodic-frame';
import type { MeterGrid } from './melody-grid';
import { contourShapes, withContour, type ContourShape, type Motif } from './melody-theme';
import {
  answerMotif,
  invertMotif,
  retroMotif,
  sequenceMotif,
  stretchMotif,
  tailMotif,
} from './motif-transforms';

/** A note whose pitch is still a rung of the scale. */
export interface PlacedNote extends RhythmNote {
  readonly rung: number;
  readonly level: number;
}

/** How the first phrase goes on from the theme, and what a phrase does that contrasts with it. */
const firstGrowths = { sentence: 3, repeat: 1.4, answer: 1.6, climb: 1.2, tail: 1.2 } as const;
const contrastGrowths = { invert: 2.4, retro: 1.5, fresh: 1.8, stretch: 1.2 } as const;

/** For those who look at a song's theme. */
export const growthWords: Readonly<
  Record<keyof typeof firstGrowths | keyof typeof contrastGrowths, string>
> = {
  sentence: '문장형',
  repeat: '되풀이',
  answer: '묻고 답하기',
  climb: '오르기',
  tail: '꼬리',
  invert: '뒤집기',
  retro: '거꾸로',
  fresh: '새 주제',
  stretch: '늘이기',
};

/** What a bar plays, and from where: anew, beside the bar before, or beside the last note. */
interface BarIdea {
  readonly motif: Motif;
  readonly from: 'new' | 'shift' | 'near';
  readonly by: number;
}

interface Development {
  readonly onward: keyof typeof firstGrowths;
  readonly opposite: keyof typeof contrastGrowths;
  /** The first three bars of a phrase; the fourth is a cadence. */
  readonly normal: readonly BarIdea[];
  readonly contrast: readonly BarIdea[];
}

/** Decides what a song makes of its theme. */
export function developTheme(
  theme: Motif,
  shape: ContourShape | null,
  length: number,
  isLyric: boolean,
  random: RandomSource,
): Development {
  const direction = random() < (isLyric ? 0.65 : 0.5) ? -1 : 1;
  const onward = weightedKey(firstGrowths, random);
  const opposite = weightedKey(contrastGrowths, random);
  const climb = onward === 'climb' ? (random() < 0.7 ? 1 : 2) : direction;
  const other = contrasting(theme, shape, opposite, random);

  const said = onward === 'answer' ? answerMotif(theme) : theme;
  const isSame = onward === 'repeat' || onward === 'answer';
  const third: BarIdea =
    onward === 'climb'
      ? { motif: theme, from: 'shift', by: climb }
      : {
          motif: (onward === 'tail' ? tailMotif : sequenceMotif)(said, length, direction),
          from: 'near',
          by: direction,
        };
  const slow = stretchMotif(theme, length);
  const isSlow = opposite === 'stretch';
  const close =
    opposite === 'invert'
      ? stretchMotif(other, length)
      : sequenceMotif(other, length, 0 - direction);
  return {
    onward,
    opposite,
    normal: [
      { motif: theme, from: 'new', by: 0 },
      { motif: said, from: 'shift', by: isSame ? 0 : climb },
      third,
    ],
    contrast: [
      { motif: isSlow ? slow : other, from: 'new', by: 0 },
      { motif: isSlow ? slow : other, from: 'shift', by: 0 - direction },
      { motif: close, from: 'near', by: 0 },
    ],
  };
}

function contrasting(
  theme: Motif,
  shape: ContourShape | null,
  opposite: Development['opposite'],
  random: RandomSource,
): Motif {
  if (opposite === 'invert') return invertMotif(theme);
  if (opposite === 'retro') return retroMotif(theme);
  if (opposite === 'stretch') return theme;
  const shapes = shape ? { ...contourShapes, [shape]: 0 } : contourShapes;
  return withContour(theme, weightedKey(shapes, random), random);
}

/** Puts a motif on a chord: its strong notes are the chord's. */
export function placeMotif(
  motif: Motif,
  at: number,
  chord: ChordRecord,
  frame: MelodicFrame,
  isStrong: (note: RhythmNote) => boolean,
  length: number,
  boost: number,
): PlacedNote[] {
  const rungs = motif.map(({ step }) => at + step);
  const shift = frame.shiftInto(rungs);
  return motif.map((note, place) => {
    const { start, len, step } = note;
    const direction = step - (motif[place - 1]?.step ?? step);
    const rung = at + step + shift;
    const strong = isStrong(note);
    return {
      start,
      len: Math.max(1, Math.min(len, length - start)),
      rung: strong ? frame.nearTone(chord, rung, direction) : rung,
      level: Math.min(1, 0.74 + (strong ? 0.14 : 0) + boost),
    };
  });
}

/** The last bar of a phrase: a few notes of the theme lead to a long one, at the song's end to the tonic. */
export function cadenceBar(
  theme: Motif,
  last: number,
  chord: ChordRecord,
  frame: MelodicFrame,
  { beat, beats, length }: MeterGrid,
  isFinal: boolean,
  random: RandomSource,
): PlacedNote[] {
  const pickups = theme.filter(({ start }) => start < beat * (beats < 3 ? 1 : 2));
  const target = cadenceTarget(last, chord, frame, isFinal);
  const notes: PlacedNote[] = [];
  let rung = last;
  for (const { start, len } of pickups) {
    rung += Math.sign(target - rung) || eitherWay(random);
    if (start === 0) rung = frame.nearTone(chord, rung);
    notes.push({ start, len, rung, level: 0.8 });
  }
  const from = notes.at(-1);
  const start = from ? from.start + from.len : 0;
  return [...notes, { start, len: length - start, rung: target, level: 0.82 }];
}

function cadenceTarget(
  last: number,
  chord: ChordRecord,
  frame: MelodicFrame,
  isFinal: boolean,
): number {
  const { size, low, high } = frame;
  const tones = Array.from({ length: 11 }, (_, at) => last - 5 + at).filter(
    (rung) => rung >= low && rung <= high && frame.isTone(chord, rung),
  );
  const wanted = isFinal ? [0] : [1, 4, Math.min(size - 1, 6)];
  const preferred = tones.filter((rung) => wanted.includes(modulo(rung, size)));
  const nearest = (list: readonly number[]) =>
    list.reduce((best, rung) => (Math.abs(rung - last) < Math.abs(best - last) ? rung : best));
  if (preferred.length > 0) return nearest(preferred);
  return tones.length > 0 ? nearest(tones) : last;
}

/** When a bar comes for the third time, its long notes are split on the way to the next one. */
export const withSplitNotes = (notes: readonly PlacedNote[]): PlacedNote[] =>
  notes.flatMap((note, place) => {
    const next = notes[place + 1];
    if (note.len < 4 || !next || Math.abs(next.rung - note.rung) < 2) return [note];
    const len = Math.floor(note.len / 2);
    const onward = {
      start: note.start + len,
      len: note.len - len,
      rung: note.rung + Math.sign(next.rung - note.rung),
      level: note.level - 0.1,
    };
    return [{ ...note, len }, onward];
  });
