import { modulo } from '../harmony/pitch-sets';
import type { ChordRecord } from '../harmony/scale-chords';
import { weightedKey, type RandomSource } from '../harmony/weighted-choice';
import type { RhythmNote } from '../song/song-theme';
import { eitherWay, type MelodicFrame } from './melodic-frame';
import type { MeterGrid } from './melody-grid';
import { CONTOUR_SHAPES, withContour, type ContourShape, type Motif } from './melody-theme';
import {
  answerMotif,
  invertMotif,
  retroMotif,
  sequenceMotif,
  stretchMotif,
  tailMotif,
} from './motif-transforms';

/** A note whose pitch is still a place in the scale. */
export interface PlacedNote extends RhythmNote {
  readonly k: number;
  readonly v: number;
}

/** How the first phrase goes on from the theme, and what a phrase does that contrasts with it. */
const DEV_A = { sentence: 3, repeat: 1.4, answer: 1.6, climb: 1.2, tail: 1.2 } as const;
const DEV_B = { invert: 2.4, retro: 1.5, fresh: 1.8, stretch: 1.2 } as const;

/** For those who look at a song's theme. */
export const DEV_NAME: Readonly<Record<keyof typeof DEV_A | keyof typeof DEV_B, string>> = {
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

export interface Development {
  readonly a: keyof typeof DEV_A;
  readonly b: keyof typeof DEV_B;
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
  rnd: RandomSource,
): Development {
  const dir = rnd() < (isLyric ? 0.65 : 0.5) ? -1 : 1;
  const a = weightedKey(DEV_A, rnd);
  const b = weightedKey(DEV_B, rnd);
  const climb = a === 'climb' ? (rnd() < 0.7 ? 1 : 2) : dir;
  const other = contrasting(theme, shape, b, rnd);

  const said = a === 'answer' ? answerMotif(theme) : theme;
  const isSame = a === 'repeat' || a === 'answer';
  const third: BarIdea =
    a === 'climb'
      ? { motif: theme, from: 'shift', by: climb }
      : {
          motif: (a === 'tail' ? tailMotif : sequenceMotif)(said, length, dir),
          from: 'near',
          by: dir,
        };
  const slow = stretchMotif(theme, length);
  const isSlow = b === 'stretch';
  const close =
    b === 'invert' ? stretchMotif(other, length) : sequenceMotif(other, length, 0 - dir);
  return {
    a,
    b,
    normal: [
      { motif: theme, from: 'new', by: 0 },
      { motif: said, from: 'shift', by: isSame ? 0 : climb },
      third,
    ],
    contrast: [
      { motif: isSlow ? slow : other, from: 'new', by: 0 },
      { motif: isSlow ? slow : other, from: 'shift', by: 0 - dir },
      { motif: close, from: 'near', by: 0 },
    ],
  };
}

function contrasting(
  theme: Motif,
  shape: ContourShape | null,
  b: Development['b'],
  rnd: RandomSource,
): Motif {
  if (b === 'invert') return invertMotif(theme);
  if (b === 'retro') return retroMotif(theme);
  if (b === 'stretch') return theme;
  const shapes = shape ? { ...CONTOUR_SHAPES, [shape]: 0 } : CONTOUR_SHAPES;
  return withContour(theme, weightedKey(shapes, rnd), rnd);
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
  const places = motif.map(({ step }) => at + step);
  const shift = frame.shiftInto(places);
  return motif.map((note, place) => {
    const { s, len, step } = note;
    const direction = step - (motif[place - 1]?.step ?? step);
    const k = at + step + shift;
    const strong = isStrong(note);
    return {
      s,
      len: Math.max(1, Math.min(len, length - s)),
      k: strong ? frame.nearTone(chord, k, direction) : k,
      v: Math.min(1, 0.74 + (strong ? 0.14 : 0) + boost),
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
  rnd: RandomSource,
): PlacedNote[] {
  const pickups = theme.filter(({ s }) => s < beat * (beats < 3 ? 1 : 2));
  const target = cadenceTarget(last, chord, frame, isFinal);
  const notes: PlacedNote[] = [];
  let k = last;
  for (const { s, len } of pickups) {
    k += Math.sign(target - k) || eitherWay(rnd);
    if (s === 0) k = frame.nearTone(chord, k);
    notes.push({ s, len, k, v: 0.8 });
  }
  const from = notes.at(-1);
  const s = from ? from.s + from.len : 0;
  return [...notes, { s, len: length - s, k: target, v: 0.82 }];
}

function cadenceTarget(
  last: number,
  chord: ChordRecord,
  frame: MelodicFrame,
  isFinal: boolean,
): number {
  const { size, low, high } = frame;
  const tones = Array.from({ length: 11 }, (_, at) => last - 5 + at).filter(
    (k) => k >= low && k <= high && frame.isTone(chord, k),
  );
  const wanted = isFinal ? [0] : [1, 4, Math.min(size - 1, 6)];
  const preferred = tones.filter((k) => wanted.includes(modulo(k, size)));
  const nearest = (list: readonly number[]) =>
    list.reduce((best, k) => (Math.abs(k - last) < Math.abs(best - last) ? k : best));
  if (preferred.length > 0) return nearest(preferred);
  return tones.length > 0 ? nearest(tones) : last;
}

/** When a bar comes for the third time, its long notes are split on the way to the next one. */
export const withSplitNotes = (notes: readonly PlacedNote[]): PlacedNote[] =>
  notes.flatMap((note, place) => {
    const next = notes[place + 1];
    if (note.len < 4 || !next || Math.abs(next.k - note.k) < 2) return [note];
    const len = Math.floor(note.len / 2);
    const onward = {
      s: note.s + len,
      len: note.len - len,
      k: note.k + Math.sign(next.k - note.k),
      v: note.v - 0.1,
    };
    return [{ ...note, len }, onward];
  });
