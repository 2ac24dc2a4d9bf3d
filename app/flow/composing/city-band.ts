import type { ChordRecord } from '../harmony/scale-chords';
import { weightedChoice, weightedKey, type RandomSource } from '../harmony/weighted-choice';
import type { SongEvent } from '../song/song-events';
import { beatsOf, strike, type Accompanist } from './accompanist';
import {
  CITY_CUTS,
  CITY_HORNS,
  CITY_KEYS,
  COAST_LOW,
  NIGHT_LOW,
  type BassNote,
} from './city-patterns';
import { closeVoicing, hasInterval, pcAbove } from './close-voicing';
import type { MeterGrid } from './melody-grid';

/** Electric piano, cutting guitar and bass, with brass by day and strings by night. */
export function cityBand(isNight: boolean, grid: MeterGrid, rnd: RandomSource): Accompanist {
  const keys = weightedChoice(CITY_KEYS, ({ w }) => w, rnd).hits;
  const cut = weightedKey(CITY_CUTS, rnd);
  const low = weightedChoice(isNight ? NIGHT_LOW : COAST_LOW, ({ w }) => w, rnd).hits;
  const horns = weightedChoice(CITY_HORNS, ({ w }) => w, rnd).bars;
  const { length, isWhole } = grid;
  if (grid.beats !== 4) return (chord) => blockChords(chord, grid);

  // What ends a bar with the next chord has said its first note already.
  const isEarly = isWhole && keys.some(([s]) => s >= 14);
  const isBassEarly = isWhole && low.some(([, note]) => note === 'N');
  let bar = -1;
  return (chord, following) => {
    bar += 1;
    const next = isWhole ? following : chord;
    const chordAt = (s: number) => (s >= 14 ? next : (s >= 8 && chord.mid) || chord);
    const isNew = (s: number, wasEarly: boolean) => s > 0 || bar === 0 || !wasEarly;
    const events: SongEvent[] = [];
    for (const [s, len, v] of keys) {
      if (!isNew(s, isEarly)) continue;
      events.push(...strike(closeVoicing(chordAt(s), 57), { s, len, v, role: 'chord' }));
    }
    for (const { index: s, 0: stroke } of cut.matchAll(/x/gi)) {
      if (isNew(s, isEarly)) events.push(...strum(s, stroke === 'X', chordAt(s)));
    }
    for (const [s, note, v, len] of low) {
      if (!isNew(s, isBassEarly) || (note === 'A' && !isWhole)) continue;
      events.push({ s, len, m: bassNote(note, chordAt(s), next, rnd), v, role: 'bass' });
    }
    return [...events, ...(isNight ? strings(chord, length) : brass(bar, chordAt))];
  };

  function brass(at: number, chordAt: (s: number) => ChordRecord): SongEvent[] {
    return (horns[at % 4] ?? []).flatMap(([s, len, v]) =>
      strike(closeVoicing(chordAt(s), 62).slice(-3), { s, len, v, role: 'sect' }),
    );
  }
}

const blockChords = (chord: ChordRecord, grid: MeterGrid): SongEvent[] =>
  beatsOf(grid).flatMap((s): SongEvent[] => {
    const len = grid.beat - 1;
    return [
      ...strike(closeVoicing(chord, 57), { s, len, v: 0.2, role: 'chord' }),
      { s, len, m: pcAbove(chord.root, 33), v: 0.62, role: 'bass' },
    ];
  });

/** The hand goes down on eighths and up between them. */
function strum(s: number, isHeard: boolean, chord: ChordRecord): SongEvent[] {
  const notes = closeVoicing(chord, 64).slice(-4);
  const strings = s % 2 === 0 ? notes : notes.toReversed();
  const how = isHeard ? { len: 1.4, v: 0.2 } : { len: 0.3, v: 0.08 };
  return strings.map((m, string) => ({ s, ...how, m, d: string * 0.006, role: 'pad' }));
}

function bassNote(
  note: BassNote,
  chord: ChordRecord,
  next: ChordRecord,
  rnd: RandomSource,
): number {
  const root = pcAbove(chord.root, 33);
  const onward = pcAbove(next.root, 33);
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
      return rnd() < 0.6 ? onward - 1 : onward + 1;
    case 'R':
    case 'G':
      return root;
  }
}

function strings(chord: ChordRecord, length: number): SongEvent[] {
  const held = (of: ChordRecord, s: number, until: number) =>
    strike(
      closeVoicing(of, 60).map((m) => m + 12),
      { s, len: until - s - 0.5, v: 0.13, role: 'sect' },
    );
  const { mid } = chord;
  return mid ? [...held(chord, 0, 8), ...held(mid, 8, length)] : held(chord, 0, length);
}
