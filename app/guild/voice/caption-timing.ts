import { clamp } from '~/base/numbers';

import { speakableText, splitSentences } from './speech-text';
import type { SpeechCue } from './speech-record';

/** Letters a second: of a voice, and of somebody who reads. */
export const speakingRevealRate = 8;
export const readingRevealRate = 12;
const leastSentence = 1_500;
/** How long a caption stays after its end, in ms. */
export const captionLinger = 2_000;

/** The sentences of a line as captions show them. */
export const captionSentences = (text: string): readonly string[] =>
  splitSentences(speakableText(text));

/** How long a sentence is shown, in ms, at so many letters a second. */
const sentenceMs = (sentence: string, rate: number): number =>
  Math.max(leastSentence, (sentence.length / rate) * 1_000);

/** How long a line is shown that no voice reads. */
export const captionDisplayMs = (text: string): number =>
  captionSentences(text).reduce(
    (sum, sentence) => sum + sentenceMs(sentence, readingRevealRate),
    captionLinger,
  );

/** The sentence that is due when they are shown one after another since `start`; the last one stays. */
export function pacedCue(
  sentences: readonly string[],
  start: number,
  now: number,
  rate: number,
): SpeechCue | null {
  let cue: SpeechCue | null = null;
  let at = start;
  for (const text of sentences) {
    const ms = sentenceMs(text, rate);
    cue = { text, at, ms };
    at += ms;
    if (now < at) break;
  }
  return cue;
}

/** The last cue that has begun. */
export const currentCue = <Cue extends SpeechCue>(cues: readonly Cue[], now: number): Cue | null =>
  cues.findLast(({ at }) => at <= now) ?? null;

/** How many letters of the cue's text have been said, up to the end of a word. */
export function cueReveal({ text, at, ms, from = 0, to = 1 }: SpeechCue, now: number): number {
  const progress = ms <= 0 ? 1 : clamp((now - at) / ms, 0, 1);
  const position = Math.round(text.length * (from + (to - from) * progress));
  if (position <= 0 || position >= text.length) return clamp(position, 0, text.length);
  const blank = text.slice(position).search(/\s/);
  return blank < 0 ? text.length : position + blank;
}

/** How much of a line has been said, by cues that know where in it their sentences begin. */
export const revealedLength = (
  cues: readonly (SpeechCue & { readonly offset: number })[],
  now: number,
): number =>
  Math.max(0, ...cues.filter(({ at }) => at <= now).map((cue) => cue.offset + cueReveal(cue, now)));

/** Where sentences of a line begin and end in its text. */
export function sentenceOffsets(
  text: string,
  sentences: readonly string[],
): readonly (readonly [start: number, end: number])[] {
  let end = 0;
  return sentences.map((sentence) => {
    const found = text.indexOf(sentence, end);
    const start = found < 0 ? end : found;
    end = Math.min(text.length, start + sentence.length);
    return [start, end];
  });
}

/** Places that belong together in what is spoken and what is shown, as counts of letters. */
type Alignment = readonly (readonly [spoken: number, display: number])[];

/** Sentence ends may lie so far apart, as shares of the whole, and still be the same. */
const tolerance = 0.12;

const lengthOf = (texts: readonly string[]): number =>
  texts.reduce((sum, text) => sum + text.length, 0);
const innerEnds = (texts: readonly string[]): readonly number[] =>
  texts.slice(0, -1).map((_, at) => lengthOf(texts.slice(0, at + 1)));

/** Finds out which places in a translation are those of the text, sentence by sentence. */
export function alignSpeechText(display: readonly string[], spoken: readonly string[]): Alignment {
  const [shownLength, spokenLength] = [lengthOf(display), lengthOf(spoken)];
  const points: (readonly [number, number])[] = [[0, 0]];
  if (shownLength === 0 || spokenLength === 0) return points;
  const spokenEnds = innerEnds(spoken);
  let next = 0;
  for (const [at, shownEnd] of innerEnds(display).entries()) {
    if (display.length === spoken.length) {
      points.push([spokenEnds[at] ?? 0, shownEnd]);
      continue;
    }
    let best = -1;
    let nearest = Infinity;
    for (let candidate = next; candidate < spokenEnds.length; candidate++) {
      const distance = Math.abs(
        (spokenEnds[candidate] ?? 0) / spokenLength - shownEnd / shownLength,
      );
      if (distance > tolerance || distance >= nearest) continue;
      [best, nearest] = [candidate, distance];
    }
    if (best < 0) continue;
    points.push([spokenEnds[best] ?? 0, shownEnd]);
    next = best + 1;
  }
  points.push([spokenLength, shownLength]);
  return points;
}

/** The place that belongs to one on the other side. Axis 0 leads from what is spoken, 1 from what is shown. */
export function mapAlong(points: Alignment, value: number, axis: 0 | 1): number {
  const at = points.findIndex((point, index) => index > 0 && point[axis] >= value);
  const end = at < 0 ? points.length - 1 : at;
  const [from, to] = [points[end - 1], points[end]];
  if (!from || !to) return 0;
  const other = axis === 0 ? 1 : 0;
  const length = to[axis] - from[axis];
  if (length === 0) return to[other];
  return from[other] + ((to[other] - from[other]) * (value - from[axis])) / length;
}

/** What of a display sentence a piece of sound says: when and how long, as shares of the piece. */
export interface PieceShare {
  readonly text: string;
  readonly share: number;
  readonly span: number;
  readonly from: number;
  readonly to: number;
  readonly index: number;
}

/** Tells for each spoken piece which sentences of the line it says. */
export function mapPiecesToSentences(
  text: string,
  pieces: readonly string[],
): readonly (readonly PieceShare[])[] {
  const sentences = captionSentences(text);
  const spoken = pieces.map(splitSentences);
  const points = alignSpeechText(sentences, spoken.flat());
  let start = 0;
  return spoken.map((parts) => {
    const length = lengthOf(parts);
    const begin = start;
    start += length;
    if (length === 0) return [];
    const shown = [mapAlong(points, begin, 0), mapAlong(points, begin + length, 0)] as const;
    let sentenceStart = 0;
    return sentences.flatMap((sentence, index): PieceShare[] => {
      const first = sentenceStart;
      const last = first + sentence.length;
      sentenceStart = last;
      const [from, to] = [Math.max(shown[0], first), Math.min(shown[1], last)];
      // A letter or less is the next piece's sentence.
      if (to <= from || (to - from < 2 && sentence.length >= 2)) return [];
      const share = Math.max(0, (mapAlong(points, from, 1) - begin) / length);
      const until = Math.min(1, (mapAlong(points, to, 1) - begin) / length);
      return [
        {
          text: sentence,
          share,
          span: until - share,
          from: (from - first) / sentence.length,
          to: (to - first) / sentence.length,
          index,
        },
      ];
    });
  });
}

/** The line in which a letter stands, and with which letter that line begins. */
export function lineAt(
  lines: readonly string[],
  offset: number,
): { readonly index: number; readonly start: number } {
  let start = 0;
  for (const [index, line] of lines.entries()) {
    const isLast = index === lines.length - 1;
    if (isLast || offset <= start + line.length) return { index, start };
    start += line.length;
  }
  return { index: 0, start: 0 };
}

/** Breaks a text where a line no longer fits, rather after a comma of its second half than anywhere. */
export function wrapCaptionLines(text: string, fits: (line: string) => boolean): readonly string[] {
  const lines: string[] = [];
  let line = '';
  for (const word of text.match(/\s*\S+\s*/g) ?? [text]) {
    if (line !== '' && !fits(line + word)) {
      const clause = /^.*[,，、](?:\s+|$)/s.exec(line)?.[0] ?? '';
      const broken = clause.length >= line.length / 2 ? clause : line;
      lines.push(broken);
      line = line.slice(broken.length);
    }
    line += word;
  }
  return [...lines, line];
}
