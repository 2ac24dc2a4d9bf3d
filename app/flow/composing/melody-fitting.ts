import { modulo } from '../harmony/pitch-sets';
import type { ChordRecord } from '../harmony/scale-chords';
import type { RandomSource } from '../harmony/weighted-choice';
import type { SongBars, SongEvent } from '../song/song-events';

/** The key of a melody: the scale's steps above its root. */
export interface MelodyKey {
  readonly pitches: readonly number[];
  readonly root: number;
}

/** What each interval above a chord's root counts as: the same number is the same degree, altered or not. */
const degreeClasses = [1, 9, 9, 3, 3, 11, 5, 5, 13, 13, 7, 7];

const scalePitches = ({ pitches, root }: MelodyKey): number[] =>
  pitches.map((step) => (root + step) % 12);

/** Moves the notes that a chord from outside the scale replaces: over E7 in C, g becomes g sharp. */
export function fitChordScale(
  notes: readonly SongEvent[],
  chord: ChordRecord,
  key: MelodyKey,
): SongEvent[] {
  const moves = chordMoves(chord, key);
  return notes.map((note) => ({
    ...note,
    midi: note.midi + (moves.get(modulo(note.midi, 12)) ?? 0),
  }));
}

function chordMoves(chord: ChordRecord, key: MelodyKey): ReadonlyMap<number, number> {
  const moves = new Map<number, number>();
  const scale = scalePitches(key);
  const above = (pitch: number) => modulo(pitch - chord.root, 12);
  const isFree = (pitch: number) => scale.includes(pitch) && !chord.pitches.includes(pitch);
  if (!scale.includes(chord.root)) {
    const intervals = chord.pitches.map(above);
    const isDominant = intervals.includes(4) && intervals.includes(10);
    for (const pitch of scale.filter(isFree)) {
      if (above(pitch) === 1 || (isDominant && above(pitch) === 11)) moves.set(pitch, -1);
    }
  }
  for (const tone of chord.pitches.filter((pitch) => !scale.includes(pitch))) {
    for (const step of [-1, 1]) {
      const neighbour = modulo(tone + step, 12);
      const isSameDegree = degreeClasses[above(neighbour)] === degreeClasses[above(tone)];
      if (isFree(neighbour) && isSameDegree) moves.set(neighbour, -step);
    }
  }
  return moves;
}

/** Lets some long notes rest on a ninth, a major seventh or whatever else colours the chord. */
export function colourTones(
  notes: readonly SongEvent[],
  chord: ChordRecord,
  key: MelodyKey,
  random: RandomSource,
): SongEvent[] {
  const intervals = chord.pitches.map((pitch) => modulo(pitch - chord.root, 12));
  const isMajor = intervals.includes(4);
  const isMinor = !isMajor && intervals.includes(3);
  const isDominant = isMajor && intervals.includes(10);
  const wanted = [2, ...(isDominant ? [9] : isMajor ? [11] : isMinor ? [5, 10] : [])];
  const there = new Set([...scalePitches(key), ...chord.pitches]);
  const colours = wanted.map((up) => (chord.root + up) % 12).filter((pitch) => there.has(pitch));
  return notes.map((note) => {
    if (note.len < 4 || note.isEarly || random() >= 0.55) return note;
    const move = [0, 1, -1, 2, -2].find((by) => colours.includes(modulo(note.midi + by, 12)));
    return move ? { ...note, midi: note.midi + move } : note;
  });
}

/** Lets some bars' first notes begin an eighth or a sixteenth early, before the bar line. */
export function anticipate(
  bars: SongBars,
  length: number,
  random: RandomSource,
  probability: number,
): SongEvent[][] {
  const moved = bars.map((notes) => [...notes]);
  for (const [bar, notes] of moved.entries()) {
    const next = moved[bar + 1];
    const first = next?.[0];
    if (!next || !first || notes.length === 0 || first.start > 2 || first.len < 2) continue;
    if (random() > (first.start === 0 ? 0.85 : 0.55)) continue;
    const from = length - (random() < probability ? 2 : 1);
    if (notes.some(({ start }) => start >= from)) continue;
    moved[bar] = [
      ...notes.map((note) => ({
        ...note,
        len: Math.max(1, Math.min(note.len, from - note.start)),
      })),
      {
        start: from,
        len: length - from + first.start + first.len,
        midi: first.midi,
        level: Math.min(1, first.level + 0.04),
        isEarly: true,
      },
    ];
    next.shift();
  }
  return moved;
}

/** Slips short notes from a semitone away in front of some notes on the strong beats. */
export function approachNotes(notes: readonly SongEvent[], random: RandomSource): SongEvent[] {
  const led: SongEvent[] = [];
  for (const note of notes) {
    const before = led.at(-1);
    const follows = before && before.start + before.len === note.start && before.len >= 2;
    if (follows && note.start % 8 === 0 && random() < 0.3) {
      const midi = note.midi + (random() < 0.75 ? -1 : 1);
      led[led.length - 1] = { ...before, len: before.len - 1 };
      led.push({ start: note.start - 1, len: 1, midi, level: Math.max(0.5, before.level - 0.08) });
    }
    led.push(note);
  }
  return led;
}

/** Lets the melody breathe where a phrase ends. */
export const phraseBreath = (bars: SongBars, length: number, breath: number): SongEvent[][] =>
  bars.map((notes, bar) => {
    const last = notes.at(-1);
    if (bar % 4 !== 3 || !last || last.start + last.len < length) return [...notes];
    const gap = bar % 8 === 7 ? Math.round(breath * 1.5) : breath;
    const cut = [gap, Math.floor(gap / 2)].find((by) => last.len - by >= 4) ?? 0;
    return [...notes.slice(0, -1), { ...last, len: last.len - cut }];
  });

/** Fits what sounds in the second half of a bar to the chord that begins there. */
export const fixMidBar = (
  bars: SongBars,
  chords: readonly ChordRecord[],
  length: number,
  key: MelodyKey,
): SongEvent[][] =>
  bars.map((notes, bar) => {
    const mid = chords[bar]?.mid;
    if (!mid) return [...notes];
    return notes.map((note) => {
      if (note.start < length / 2 || note.isEarly) return note;
      const [fitted = note] = fitChordScale([note], mid, key);
      const isStrong = note.start === length / 2 || note.len >= 4;
      const isTone = (by: number) => mid.pitches.includes(modulo(fitted.midi + by, 12));
      const move = isStrong ? [0, 1, -1, 2, -2].find(isTone) : 0;
      return { ...fitted, midi: fitted.midi + (move ?? 0) };
    });
  });
