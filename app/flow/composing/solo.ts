import { clamp } from '~/base/numbers';

import type { ChordRecord } from '../harmony/scale-chords';
import { memberAt, weightedKey, type RandomSource } from '../harmony/weighted-choice';
import type { RhythmNote, SongBars, SongEvent } from '../song/song-events';
import type { ThemeRecord } from '../song/song-theme';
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
export function improviseSolo(wishes: SoloWishes, random: RandomSource): SongBars {
  const { chords, grid, feel, pitches, root } = wishes;
  const { beat, length } = grid;
  const frame = melodicFrame(pitches, root, wishes.center, 7);
  const heat = Math.min(1, wishes.heat / 2);
  const total = chords.length * length;
  const chordAt = (moment: number) => {
    const chord = memberAt(chords, Math.min(chords.length - 1, Math.floor(moment / length)));
    return (moment % length >= length / 2 && chord.mid) || chord;
  };
  const quote = quoted(wishes.theme, length);
  const bars: SongEvent[][] = chords.map(() => []);

  let at = Number(weightedKey({ 0: 1, 2: 2, 4: 1, 6: 1 }, random));
  let rung = frame.middle + Math.round((random() - 0.5) * 4);
  const player = { direction: eitherWay(random) };
  let before: Motif = [];
  while (at < total - beat) {
    const draw = random();
    let phrase: Motif;
    if (before.length > 0 && draw < 0.22) {
      phrase = before;
      rung += (random() < 0.5 ? 1 : 2) * eitherWay(random);
    } else if (quote.length > 0 && draw < 0.34) {
      phrase = quote;
    } else {
      const beats = 3 + Math.floor(random() * (4 + 5 * heat));
      const rhythm = drawRhythm(Math.min(beat * beats, total - at - 2), beat, heat, feel, random);
      rung = frame.nearTone(chordAt(at), rung);
      phrase = walkPhrase(rhythm, rung, (start) => chordAt(at + start), frame, player, random);
    }
    phrase = phrase.filter(({ start }) => at + start < total);
    const last = phrase.at(-1);
    if (!last) break;
    rung = playPhrase(phrase);
    before = phrase;
    const rest = weightedKey({ 2: 2, 4: 3, 6: 1.5, 8: 1.2 - 0.6 * heat }, random);
    at += last.start + last.len + Number(rest);
  }
  return bars.map((notes, bar) => {
    const fitted = fitChordScale(notes, memberAt(chords, bar), wishes);
    return feel === 'swing' ? approachNotes(fitted, random) : fitted;
  });

  /** Enters the phrase from `rung` on, and gives the rung of its last note. */
  function playPhrase(phrase: Motif): number {
    const shift = frame.shiftInto(phrase.map(({ step }) => rung + step));
    let last = rung;
    for (const [place, { start, len, step }] of phrase.entries()) {
      const moment = at + start;
      const isOnBeat = (moment % length) % beat === 0;
      const isEdge = place === 0 || place === phrase.length - 1;
      const wanted = rung + step + shift;
      const snaps = isEdge || (isOnBeat && random() < 0.8);
      const chosen = snaps
        ? frame.nearTone(chordAt(moment), wanted, place > 0 ? wanted - last : 0)
        : wanted;
      const isOffbeat = moment % 2 === 0 && !isOnBeat;
      const level = place === 0 ? 0.78 : isEdge ? 0.76 : isOffbeat ? 0.75 : 0.69;
      const inside = clamp(chosen, frame.low - 2, frame.high + 2);
      bars[Math.floor(moment / length)]?.push({
        start: moment % length,
        len,
        midi: frame.noteAt(inside),
        level: Math.min(1, level + 0.04 * heat + (random() - 0.5) * 0.06),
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
  return half.map(({ start, len, step }) => ({
    start: start - (first?.start ?? 0),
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
  random: RandomSource,
): RhythmNote[] {
  const table = {
    eighth: 5 + 3 * heat,
    quarter: 1.6 - 0.6 * heat,
    sixteenths: feel === 'lyric' ? 0.8 + heat : 0,
    dotted: 0.3,
  };
  const lengths = { eighth: [2], quarter: [4], sixteenths: [1, 1], dotted: [6] } as const;
  const notes: RhythmNote[] = [];
  let start = 0;
  while (room - start > beat) {
    for (const len of lengths[weightedKey(table, random)]) {
      notes.push({ start, len });
      start += len;
    }
  }
  if (start < room) notes.push({ start, len: Math.max(2, room - start) });
  return notes;
}

/** Lets the line run up and down by steps, and turn back after leaps and at the edges of the voice. */
function walkPhrase(
  rhythm: readonly RhythmNote[],
  from: number,
  chordAt: (start: number) => ChordRecord,
  frame: MelodicFrame,
  player: { direction: number },
  random: RandomSource,
): Motif {
  let rung = from;
  let leap = 0;
  let run = 0;
  return rhythm.map(({ start, len }, place) => {
    if (place === 0) return { start, len, step: 0 };
    if (leap !== 0) {
      rung -= Math.sign(leap);
      leap = 0;
      return { start, len, step: rung - from };
    }
    if (rung >= frame.high - 1) player.direction = -1;
    else if (rung <= frame.low + 1) player.direction = 1;
    else if ((run += 1) > 3 && random() < 0.3) {
      player.direction *= -1;
      run = 0;
    }
    const draw = random();
    if (draw >= 0.68 && draw < 0.9) {
      const far =
        [2, 3].find((by) => frame.isTone(chordAt(start), rung + by * player.direction)) ?? 2;
      leap = far * player.direction;
      rung += leap;
    } else {
      if (draw >= 0.9) player.direction *= -1;
      rung += player.direction;
    }
    return { start, len, step: rung - from };
  });
}
