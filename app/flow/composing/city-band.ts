import type { ChordRecord } from '../harmony/scale-chords';
import { weightedChoice, weightedKey, type RandomSource } from '../harmony/weighted-choice';
import type { SongEvent } from '../song/song-events';
import { beatsOf, strike, type Accompanist } from './accompanist';
import {
  cuttingRhythms,
  dayBasses,
  hornPatterns,
  keyboardPatterns,
  nightBasses,
  type BassNote,
} from './city-patterns';
import { closeVoicing, hasInterval, noteAbove } from './close-voicing';
import type { MeterGrid } from './melody-grid';

/** Electric piano, cutting guitar and bass, with brass by day and strings by night. */
export function cityBand(isNight: boolean, grid: MeterGrid, random: RandomSource): Accompanist {
  const keys = weightedChoice(keyboardPatterns, ({ weight }) => weight, random).hits;
  const cut = weightedKey(cuttingRhythms, random);
  const low = weightedChoice(
    isNight ? nightBasses : dayBasses,
    ({ weight }) => weight,
    random,
  ).hits;
  const horns = weightedChoice(hornPatterns, ({ weight }) => weight, random).bars;
  const { length, isWhole } = grid;
  if (grid.beats !== 4) return (chord) => blockChords(chord, grid);

  // What ends a bar with the next chord has said its first note already.
  const isEarly = isWhole && keys.some(([start]) => start >= 14);
  const isBassEarly = isWhole && low.some(([, note]) => note === 'N');
  let bar = -1;
  return (chord, following) => {
    bar += 1;
    const next = isWhole ? following : chord;
    const chordAt = (start: number) => (start >= 14 ? next : (start >= 8 && chord.mid) || chord);
    const isNew = (start: number, wasEarly: boolean) => start > 0 || bar === 0 || !wasEarly;
    const events: SongEvent[] = [];
    for (const [start, len, level] of keys) {
      if (!isNew(start, isEarly)) continue;
      events.push(
        ...strike(closeVoicing(chordAt(start), 57), { start, len, level, role: 'chord' }),
      );
    }
    for (const { index: start, 0: stroke } of cut.matchAll(/x/gi)) {
      if (isNew(start, isEarly)) events.push(...strum(start, stroke === 'X', chordAt(start)));
    }
    for (const [start, note, level, len] of low) {
      if (!isNew(start, isBassEarly) || (note === 'A' && !isWhole)) continue;
      events.push({
        start,
        len,
        midi: bassNote(note, chordAt(start), next, random),
        level,
        role: 'bass',
      });
    }
    return [...events, ...(isNight ? strings(chord, length) : brass(bar, chordAt))];
  };

  function brass(at: number, chordAt: (start: number) => ChordRecord): SongEvent[] {
    return (horns[at % 4] ?? []).flatMap(([start, len, level]) =>
      strike(closeVoicing(chordAt(start), 62).slice(-3), { start, len, level, role: 'sect' }),
    );
  }
}

const blockChords = (chord: ChordRecord, grid: MeterGrid): SongEvent[] =>
  beatsOf(grid).flatMap((start): SongEvent[] => {
    const len = grid.beat - 1;
    return [
      ...strike(closeVoicing(chord, 57), { start, len, level: 0.2, role: 'chord' }),
      { start, len, midi: noteAbove(chord.root, 33), level: 0.62, role: 'bass' },
    ];
  });

/** The hand goes down on eighths and up between them. */
function strum(start: number, isHeard: boolean, chord: ChordRecord): SongEvent[] {
  const notes = closeVoicing(chord, 64).slice(-4);
  const strings = start % 2 === 0 ? notes : notes.toReversed();
  const how = isHeard ? { len: 1.4, level: 0.2 } : { len: 0.3, level: 0.08 };
  return strings.map((midi, string) => ({
    start,
    ...how,
    midi,
    delay: string * 0.006,
    role: 'pad',
  }));
}

function bassNote(
  note: BassNote,
  chord: ChordRecord,
  next: ChordRecord,
  random: RandomSource,
): number {
  const root = noteAbove(chord.root, 33);
  const onward = noteAbove(next.root, 33);
  switch (note) {
    case 'O':
      return root + 12;
    case 'F': {
      const fifth = root + (hasInterval(chord, 7) ? 7 : 6);
      return fifth > 44 ? fifth - 12 : fifth;
    }
    case 'N':
      return onward;
    case 'A':
      return random() < 0.6 ? onward - 1 : onward + 1;
    case 'R':
    case 'G':
      return root;
  }
}

function strings(chord: ChordRecord, length: number): SongEvent[] {
  const held = (of: ChordRecord, start: number, until: number) =>
    strike(
      closeVoicing(of, 60).map((midi) => midi + 12),
      { start, len: until - start - 0.5, level: 0.13, role: 'sect' },
    );
  const { mid } = chord;
  return mid ? [...held(chord, 0, 8), ...held(mid, 8, length)] : held(chord, 0, length);
}
