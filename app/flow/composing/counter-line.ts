import { modulo } from '../harmony/pitch-sets';
import type { ChordRecord } from '../harmony/scale-chords';
import type { RandomSource } from '../harmony/weighted-choice';
import type { SongBars, SongEvent } from '../song/song-events';
import type { MeterGrid } from './melody-grid';

/** A slow second voice on the chords' thirds and sevenths. It keeps out of the melody's way. */
export function counterLine(
  chords: readonly ChordRecord[],
  { beats, length }: MeterGrid,
  center: number,
  melody: SongBars,
  random: RandomSource,
): SongBars {
  const half = beats % 2 === 0 ? length / 2 : length;
  let before = center;
  return chords.map((chord, bar): SongEvent[] => {
    const tones = guideTones(chord);
    const isLast = bar % 4 === 3;
    const mayMove = half < length && !isLast && tones.length > 1;
    const moves = (chord.mid && half < length) ?? (mayMove && random() < 0.35);
    const first = nearest(tones, before, bar, 0) ?? before;
    before = first;
    // A new chord may keep the note; the same one takes another.
    const left = chord.mid ? undefined : first;
    const second = moves
      ? nearest(chord.mid ? guideTones(chord.mid) : tones, first, bar, half, left)
      : undefined;
    if (second === undefined) {
      return [{ start: 0, len: isLast && !moves ? half : length, midi: first, level: 0.5 }];
    }
    before = second;
    return [
      { start: 0, len: half, midi: first, level: 0.5 },
      { start: half, len: half, midi: second, level: 0.45 },
    ];
  });

  function nearest(
    pitches: readonly number[],
    from: number,
    bar: number,
    at: number,
    except?: number,
  ): number | undefined {
    const sung = melody[bar]?.find(
      ({ start, len }) => start <= at && at < start + Math.max(1, len),
    )?.midi;
    const costOf = (midi: number) => {
      const apart = sung === undefined ? undefined : modulo(midi - sung, 12);
      const clash = apart === 1 || apart === 11 ? 8 : apart === 0 ? 3 : 0;
      return Math.abs(midi - from) + clash;
    };
    const notes = pitches.map((pitch) => placed(pitch, from)).filter((midi) => midi !== except);
    if (notes.length === 0) return undefined;
    return notes.reduce((best, midi) => (costOf(midi) < costOf(best) ? midi : best));
  }

  /** The pitch near a note, and near the voice's middle. */
  function placed(pitch: number, from: number): number {
    let midi = from - 6 + modulo(pitch - from + 6, 12);
    while (midi < center - 7) midi += 12;
    while (midi > center + 7) midi -= 12;
    return midi;
  }
}

function guideTones({ root, pitches }: ChordRecord): number[] {
  const others = pitches.filter((pitch) => pitch !== root);
  const guides = others.filter((pitch) => [3, 4, 10, 11].includes(modulo(pitch - root, 12)));
  return guides.length > 0 ? guides : others;
}
