import { memberAt } from '../harmony/weighted-choice';
import type { Motif, MotifNote } from './melody-theme';

/** Ups become downs. */
export const invertMotif = (motif: Motif): Motif =>
  motif.map((note) => ({ ...note, step: 0 - note.step }));

/** The same rhythm, its pitches from the last to the first. */
export function retroMotif(motif: Motif): Motif {
  const last = motif.at(-1)?.step ?? 0;
  return motif.map((note, place) => ({
    ...note,
    step: memberAt(motif, motif.length - 1 - place).step - last,
  }));
}

/** From the middle on, ups become downs: a question's answer. */
export function answerMotif(motif: Motif): Motif {
  const half = Math.ceil(motif.length / 2);
  const pivot = motif[half - 1]?.step ?? 0;
  return motif.map((note, place) =>
    place < half ? note : { ...note, step: 2 * pivot - note.step },
  );
}

/** The notes of a stretch of the bar, moved to its beginning. */
function sliceMotif(motif: Motif, from: number, span: number): Motif {
  const notes = motif.filter(({ start }) => start >= from && start < from + span);
  const first = notes[0]?.step ?? 0;
  return notes.map(({ start, len, step }) => ({
    start: start - from,
    len: Math.min(len, span - (start - from)),
    step: step - first,
  }));
}

const doubleMotif = (motif: Motif, shift: number, up: number): Motif => [
  ...motif,
  ...motif.map(({ start, len, step }): MotifNote => ({
    start: start + shift,
    len,
    step: step + up,
  })),
];

/** The notes of the bar's first half, two at least. */
export function firstHalf(motif: Motif, length: number): Motif {
  const count = motif.findIndex(({ start }) => start >= length / 2);
  return motif.slice(0, count < 0 ? motif.length : Math.max(2, count));
}

/** The bar's first half twice, the second time higher or lower. */
export function sequenceMotif(motif: Motif, length: number, up: number): Motif {
  const half = sliceMotif(motif, 0, length / 2);
  return half.length < 2 ? motif : doubleMotif(half, length / 2, up);
}

/** The same with the second half. */
export function tailMotif(motif: Motif, length: number, up: number): Motif {
  const half = sliceMotif(motif, length / 2, length / 2);
  return half.length < 2 ? sequenceMotif(motif, length, up) : doubleMotif(half, length / 2, up);
}

/** The first half at half speed. */
export function stretchMotif(motif: Motif, length: number): Motif {
  const half = firstHalf(motif, length);
  const slow = half
    .map(({ start, len, step }) => ({
      start: 2 * start,
      len: Math.min(2 * len, length - 2 * start),
      step,
    }))
    .filter(({ start }) => start < length);
  return slow.length < 2 ? half : slow;
}
