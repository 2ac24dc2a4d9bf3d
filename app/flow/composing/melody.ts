import { clamp } from '~/base/numbers';
import { mulberry32 } from '~/base/seeded-draws';

import type { ChordRecord } from '../harmony/scale-chords';
import { memberAt, type RandomSource } from '../harmony/weighted-choice';
import type { MelodyGrowth, RhythmNote, SongBars, SongEvent } from '../song/song-events';
import type { ThemeRecord } from '../song/song-theme';
import type { MeterName } from '../tables/song-meters';
import { melodicFrame } from './melodic-frame';
import {
  anticipate,
  approachNotes,
  colourTones,
  fitChordScale,
  phraseBreath,
  type MelodyKey,
} from './melody-fitting';
import { melodyFlaw } from './melody-flaws';
import { meterGrid } from './melody-grid';
import {
  cadenceBar,
  developTheme,
  placeMotif,
  withSplitNotes,
  type PlacedNote,
} from './melody-phrases';
import { makeTheme, motifOf } from './melody-theme';

interface MelodyWishes extends MelodyKey {
  /** One a bar. */
  readonly chords: readonly ChordRecord[];
  readonly meter: MeterName;
  readonly feel: string;
  /** The MIDI note around which the voice sings. */
  readonly center: number;
  /** A theme that is given; without one, the melody finds its own. */
  readonly theme: ThemeRecord | null;
  /** Whether notes follow chords that leave the scale. */
  readonly fit: boolean;
}

interface Melody {
  readonly bars: SongBars;
  readonly theme: ThemeRecord;
  readonly growth: MelodyGrowth;
}

/** Feels that rest on colours of the chord and run ahead of the bar line, and from which length notes are strong. */
const colouredFeels: Readonly<
  Partial<Record<string, { readonly strong: number; readonly ahead: number }>>
> = {
  city: { strong: 3, ahead: 0.8 },
  bossa: { strong: 4, ahead: 1 },
};

/** Composes eight melodies and keeps the one that sings best. */
export function bestMelody(wishes: MelodyWishes, random: RandomSource): Melody {
  const seeds = Array.from({ length: 8 }, () => Math.floor(random() * 2 ** 32));
  const melodies = seeds.map((seed) => {
    const melody = buildMelody(wishes, mulberry32(seed));
    return { melody, flaw: melodyFlaw(melody.bars, wishes.feel) };
  });
  return melodies.reduce((best, other) => (other.flaw < best.flaw ? other : best)).melody;
}

function buildMelody(wishes: MelodyWishes, random: RandomSource): Melody {
  const { chords, pitches, root, meter, feel, center } = wishes;
  const grid = meterGrid(meter);
  const { length } = grid;
  const frame = melodicFrame(pitches, root, center);
  const given = wishes.theme && motifOf(wishes.theme, length);
  const { motif: theme, shape } = given
    ? { motif: given, shape: null }
    : makeTheme(grid, feel, random);
  const { onward, opposite, normal, contrast } = developTheme(
    theme,
    shape,
    length,
    feel === 'lyric',
    random,
  );
  const strongFrom = colouredFeels[feel]?.strong ?? 2 * grid.beat;
  const isStrong = ({ start, len }: RhythmNote) =>
    start === 0 || (grid.beats === 4 && start === 8) || len >= Math.min(strongFrom, 2 * grid.beat);

  const bars: PlacedNote[][] = [];
  let last = frame.middle - 1;
  let hasNormal = false;
  for (let start = 0; start < chords.length; start += 4) {
    const isLast = start + 4 >= chords.length;
    const earlier = earlierPhrase(chords, start);
    const isContrast = earlier === undefined && hasNormal;
    hasNormal ||= earlier === undefined;
    const base = frame.middle + (isContrast ? 1 : -2);
    for (let bar = start; bar < Math.min(start + 4, chords.length); bar += 1) {
      const notes = composeBar(bar, start, earlier, isContrast, isLast, base);
      bars.push(notes);
      last = notes.at(-1)?.rung ?? last;
    }
  }
  return {
    bars: finished(bars.map((notes) => notes.filter(({ len }) => len > 0).map(eventOf))),
    theme: {
      rh: theme.map(({ start, len }) => ({ s: start, len })),
      iv: theme.map(({ step }) => step),
    },
    growth: { onward, opposite, shape },
  };

  function composeBar(
    bar: number,
    start: number,
    earlier: number | undefined,
    isContrast: boolean,
    isLast: boolean,
    base: number,
  ): PlacedNote[] {
    const chord = memberAt(chords, bar);
    const at = bar - start;
    if (at === 3) {
      return cadenceBar(theme, last, chord, frame, grid, isLast || chord.degree === 0, random);
    }
    if (earlier !== undefined && chords[earlier + at]?.degree === chord.degree) {
      const same = memberAt(bars, earlier + at);
      return isLast && start >= 8 && at < 2 ? withSplitNotes(same) : same;
    }
    const { motif, from, by } = memberAt(isContrast ? contrast : normal, at);
    const before = bars[bar - 1]?.[0]?.rung ?? base;
    const rung =
      from === 'shift'
        ? before + by
        : frame.nearTone(chord, from === 'new' ? Math.round((base + last) / 2) : last + by);
    return placeMotif(motif, rung, chord, frame, isStrong, length, [0.04, 0.06, 0.03][at] ?? 0);
  }

  function eventOf({ start, len, rung, level }: PlacedNote): SongEvent {
    const inside = clamp(rung, frame.low - 2, frame.high + 2);
    return { start, len, midi: frame.noteAt(inside), level };
  }

  function finished(composed: SongBars): SongBars {
    const key = { pitches, root };
    const strong = colouredFeels[feel];
    const fitted = phraseBreath(composed, length, 4).map((notes, bar) => {
      const chord = memberAt(chords, bar);
      let heard = wishes.fit ? fitChordScale(notes, chord, key) : notes;
      if (feel === 'swing') heard = approachNotes(heard, random);
      return strong && bar < chords.length - 1 ? colourTones(heard, chord, key, random) : heard;
    });
    return strong && grid.isWhole ? anticipate(fitted, length, random, strong.ahead) : fitted;
  }
}

/** The latest phrase before that begins with the same two chords. */
function earlierPhrase(chords: readonly ChordRecord[], start: number): number | undefined {
  for (let earlier = start - 4; earlier >= 0; earlier -= 4) {
    const isSame = [0, 1].every(
      (at) => chords[earlier + at]?.degree === chords[start + at]?.degree,
    );
    if (isSame) return earlier;
  }
  return undefined;
}
