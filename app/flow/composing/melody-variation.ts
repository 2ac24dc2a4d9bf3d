import { modulo } from '../harmony/pitch-sets';
import type { ChordRecord } from '../harmony/scale-chords';
import { memberAt, type RandomSource } from '../harmony/weighted-choice';
import type { SongBars, SongEvent } from '../song/song-events';
import { eitherWay } from './melodic-frame';
import { approachNotes, fitChordScale, type MelodyKey } from './melody-fitting';

interface Decoration extends MelodyKey {
  readonly chords: readonly ChordRecord[];
  readonly feel: string;
  /** 1 to 3: how far it goes. From 2 on, a phrase may move an octave, between `lo` and `hi`. */
  readonly level: number;
  readonly lo: number;
  readonly hi: number;
}

/** The same melody, sung another time: with passing notes, neighbours and pickups. */
export function decorateMelody(bars: SongBars, wishes: Decoration, rnd: RandomSource): SongBars {
  const { chords, feel, level } = wishes;
  const chance = Math.min(0.85, 0.35 + 0.16 * level);
  const scale = wishes.pcs.map((step) => (wishes.root + step) % 12);
  const octave = level >= 2 && rnd() < 0.6 ? octaveMove(bars, wishes, rnd) : undefined;

  return bars.map((notes, bar) => {
    const chord = memberAt(chords, bar);
    const following = chords[bar + 1];
    const sung = notes.flatMap((note, place) => decorated(note, place, bar, chord));
    const isMoved = octave && bar >= octave.from && bar < octave.from + 4;
    const moved = isMoved ? sung.map((note) => ({ ...note, m: note.m + octave.by })) : sung;
    const fitted = moved.flatMap((note) => {
      const under = note.ant ? following : chord;
      return under ? fitChordScale([note], under, wishes) : [note];
    });
    return feel === 'swing' ? approachNotes(fitted, rnd) : fitted;
  });

  function decorated(note: SongEvent, place: number, bar: number, chord: ChordRecord): SongEvent[] {
    if (note.ant) return [note];
    const { s, len, m } = note;
    const next = bars[bar]?.[place + 1] ?? bars[bar + 1]?.[0];
    const v = Math.max(0.5, note.v - 0.07);
    const direction = next && next.m !== m ? (next.m > m ? 1 : -1) : eitherWay(rnd);
    const draw = rnd();
    const sung: SongEvent[] = [];
    if (place === 0 && s >= 4 && rnd() < chance * 0.6) {
      sung.push({ s: s - 2, len: 2, m: neighbour(m, rnd() < 0.7 ? -1 : 1, chord), v });
    }
    if (draw >= chance || len < 4) return [...sung, note];
    if (len >= 8) {
      const first = chordTone(m, direction, chord);
      const second = chordTone(first, direction, chord);
      return [
        ...sung,
        { ...note, len: len - 4 },
        { s: s + len - 4, len: 2, m: first, v },
        { s: s + len - 2, len: 2, m: Math.abs(second - m) > 9 ? m : second, v },
      ];
    }
    const isDotted = feel === 'lyric' && len === 4 && rnd() < 0.4;
    const kept = isDotted ? 3 : Math.max(2, Math.floor(len / 4) * 2);
    const rest = { s: s + kept, len: len - kept, m: neighbour(m, direction, chord), v };
    return [...sung, { ...note, len: kept }, rest];
  }

  /** The next note of scale or chord, at most a minor third away. */
  function neighbour(m: number, direction: number, chord: ChordRecord): number {
    const isIn = (pitch: number) => scale.includes(pitch) || chord.pcs.includes(pitch);
    return walk(m, direction, 3, isIn);
  }
}

const chordTone = (m: number, direction: number, { pcs }: ChordRecord): number =>
  walk(m, direction, 12, (pitch) => pcs.includes(pitch));

function walk(
  m: number,
  direction: number,
  most: number,
  isRight: (pitch: number) => boolean,
): number {
  let far = 1;
  while (far < most && !isRight(modulo(m + far * direction, 12))) far += 1;
  return m + far * direction;
}

/** A phrase that is sung an octave higher or lower, if there is room for one. */
function octaveMove(
  bars: SongBars,
  { lo, hi }: Decoration,
  rnd: RandomSource,
): { readonly from: number; readonly by: number } | undefined {
  const from = 4 * Math.floor(rnd() * Math.max(1, Math.floor(bars.length / 4)));
  const pitches = bars.slice(from, from + 4).flatMap((notes) => notes.map(({ m }) => m));
  if (Math.max(...pitches) + 12 <= hi) return { from, by: 12 };
  return Math.min(...pitches) - 12 >= lo ? { from, by: -12 } : undefined;
}
