import type { ChordRecord } from '../harmony/scale-chords';
import { memberAt, weightedKey, type RandomSource } from '../harmony/weighted-choice';
import type { SongBars, SongEvent } from '../song/song-events';
import type { RhythmNote, ThemeRecord } from '../song/song-theme';
import { eitherWay, melodicFrame, type MelodicFrame } from './melodic-frame';
import { approachNotes, fitChordScale, type MelodyKey } from './melody-fitting';
import type { MeterGrid } from './melody-grid';
import { motifOf, type Motif } from './melody-theme';
import { firstHalf } from './motif-transforms';

interface SoloWishes extends MelodyKey {
  readonly chords: readonly ChordRecord[];
  readonly grid: MeterGrid;
  readonly feel: string;
  readonly center: number;
  /** Quoted now and then. */
  readonly theme: ThemeRecord;
  /** 0 to 3: how busy it gets. */
  readonly heat: number;
}

/** A new melody over the same chords, phrase by phrase, with rests between them. */
export function improviseSolo(wishes: SoloWishes, rnd: RandomSource): SongBars {
  const { chords, grid, feel, pcs, root } = wishes;
  const { beat, length } = grid;
  const frame = melodicFrame(pcs, root, wishes.center, 7);
  const heat = Math.min(1, wishes.heat / 2);
  const total = chords.length * length;
  const chordAt = (t: number) => {
    const chord = memberAt(chords, Math.min(chords.length - 1, Math.floor(t / length)));
    return (t % length >= length / 2 && chord.mid) || chord;
  };
  const quote = quoted(wishes.theme, length);
  const bars: SongEvent[][] = chords.map(() => []);

  let at = Number(weightedKey({ 0: 1, 2: 2, 4: 1, 6: 1 }, rnd));
  let k = frame.middle + Math.round((rnd() - 0.5) * 4);
  const player = { direction: eitherWay(rnd) };
  let before: Motif = [];
  while (at < total - beat) {
    const draw = rnd();
    let phrase: Motif;
    if (before.length > 0 && draw < 0.22) {
      phrase = before;
      k += (rnd() < 0.5 ? 1 : 2) * eitherWay(rnd);
    } else if (quote.length > 0 && draw < 0.34) {
      phrase = quote;
    } else {
      const beats = 3 + Math.floor(rnd() * (4 + 5 * heat));
      const rhythm = drawRhythm(Math.min(beat * beats, total - at - 2), beat, heat, feel, rnd);
      k = frame.nearTone(chordAt(at), k);
      phrase = walkPhrase(rhythm, k, (s) => chordAt(at + s), frame, player, rnd);
    }
    phrase = phrase.filter(({ s }) => at + s < total);
    const last = phrase.at(-1);
    if (!last) break;
    k = playPhrase(phrase);
    before = phrase;
    const rest = weightedKey({ 2: 2, 4: 3, 6: 1.5, 8: 1.2 - 0.6 * heat }, rnd);
    at += last.s + last.len + Number(rest);
  }
  return bars.map((notes, bar) => {
    const fitted = fitChordScale(notes, memberAt(chords, bar), wishes);
    return feel === 'swing' ? approachNotes(fitted, rnd) : fitted;
  });

  /** Enters the phrase from `k` on, and gives the place of its last note. */
  function playPhrase(phrase: Motif): number {
    const shift = frame.shiftInto(phrase.map(({ step }) => k + step));
    let last = k;
    for (const [place, { s, len, step }] of phrase.entries()) {
      const t = at + s;
      const isOnBeat = (t % length) % beat === 0;
      const isEdge = place === 0 || place === phrase.length - 1;
      const wanted = k + step + shift;
      const snaps = isEdge || (isOnBeat && rnd() < 0.8);
      const chosen = snaps
        ? frame.nearTone(chordAt(t), wanted, place > 0 ? wanted - last : 0)
        : wanted;
      const isOffbeat = t % 2 === 0 && !isOnBeat;
      const level = place === 0 ? 0.78 : isEdge ? 0.76 : isOffbeat ? 0.75 : 0.69;
      const inside = Math.min(frame.high + 2, Math.max(frame.low - 2, chosen));
      bars[Math.floor(t / length)]?.push({
        s: t % length,
        len,
        m: frame.noteAt(inside),
        v: Math.min(1, level + 0.04 * heat + (rnd() - 0.5) * 0.06),
      });
      last = chosen;
    }
    return last;
  }
}

/** The theme's first half, from its first note on. */
function quoted(theme: ThemeRecord, length: number): Motif {
  const half = firstHalf(motifOf(theme, length) ?? [], length);
  const first = half[0];
  return half.map(({ s, len, step }) => ({
    s: s - (first?.s ?? 0),
    len,
    step: step - (first?.step ?? 0),
  }));
}

/** Notes that fill a phrase of so many sixteenths. */
function drawRhythm(
  room: number,
  beat: number,
  heat: number,
  feel: string,
  rnd: RandomSource,
): RhythmNote[] {
  const table = {
    eighth: 5 + 3 * heat,
    quarter: 1.6 - 0.6 * heat,
    sixteenths: feel === 'lyric' ? 0.8 + heat : 0,
    dotted: 0.3,
  };
  const lengths = { eighth: [2], quarter: [4], sixteenths: [1, 1], dotted: [6] } as const;
  const notes: RhythmNote[] = [];
  let s = 0;
  while (room - s > beat) {
    for (const len of lengths[weightedKey(table, rnd)]) {
      notes.push({ s, len });
      s += len;
    }
  }
  if (s < room) notes.push({ s, len: Math.max(2, room - s) });
  return notes;
}

/** Lets the line run up and down by steps, and turn back after leaps and at the edges of the voice. */
function walkPhrase(
  rhythm: readonly RhythmNote[],
  from: number,
  chordAt: (s: number) => ChordRecord,
  frame: MelodicFrame,
  player: { direction: number },
  rnd: RandomSource,
): Motif {
  let k = from;
  let leap = 0;
  let run = 0;
  return rhythm.map(({ s, len }, place) => {
    if (place === 0) return { s, len, step: 0 };
    if (leap !== 0) {
      k -= Math.sign(leap);
      leap = 0;
      return { s, len, step: k - from };
    }
    if (k >= frame.high - 1) player.direction = -1;
    else if (k <= frame.low + 1) player.direction = 1;
    else if ((run += 1) > 3 && rnd() < 0.3) {
      player.direction *= -1;
      run = 0;
    }
    const draw = rnd();
    if (draw >= 0.68 && draw < 0.9) {
      const far = [2, 3].find((by) => frame.isTone(chordAt(s), k + by * player.direction)) ?? 2;
      leap = far * player.direction;
      k += leap;
    } else {
      if (draw >= 0.9) player.direction *= -1;
      k += player.direction;
    }
    return { s, len, step: k - from };
  });
}
