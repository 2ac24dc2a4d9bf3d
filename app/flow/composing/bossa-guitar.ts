import type { ChordRecord } from '../harmony/scale-chords';
import { weightedChoice } from '../harmony/weighted-choice';
import type { SongEvent } from '../song/song-events';
import { beatsOf, strike, type BandMaker } from './accompanist';
import { bossaVoicing, hasInterval, noteAbove } from './close-voicing';
import { readRhythm } from './melody-grid';

/** What the fingers play, in two bars that take turns. */
const fingerPatterns = [
  { weight: 3, bars: ['o--.o--...o--.o--', '..o---..o--.o--.'] },
  { weight: 2.2, bars: ['o----.o----.o---', '....o----.o----.'] },
  { weight: 1.8, bars: ['o--...o--.o--.o--', '....o--.o-o---..'] },
  { weight: 1.6, bars: ['o----.o--.o----.', '..o--.o----.o--.'] },
] as const;

interface LowNote {
  readonly start: number;
  readonly note: 'root' | 'fifth' | 'next';
  readonly level: number;
}

const bassPatterns: readonly { readonly weight: number; readonly notes: readonly LowNote[] }[] = [
  {
    weight: 3,
    notes: [
      { start: 0, note: 'root', level: 0.62 },
      { start: 6, note: 'fifth', level: 0.34 },
      { start: 8, note: 'fifth', level: 0.54 },
      { start: 14, note: 'next', level: 0.4 },
    ],
  },
  {
    weight: 2,
    notes: [
      { start: 0, note: 'root', level: 0.62 },
      { start: 8, note: 'fifth', level: 0.54 },
      { start: 14, note: 'next', level: 0.38 },
    ],
  },
  {
    weight: 1.5,
    notes: [
      { start: 0, note: 'root', level: 0.62 },
      { start: 6, note: 'root', level: 0.32 },
      { start: 8, note: 'fifth', level: 0.54 },
    ],
  },
];

const fifthOf = (chord: ChordRecord): number =>
  !hasInterval(chord, 7) && hasInterval(chord, 6) ? 6 : 7;

/** A nylon guitar whose chords run ahead of the bar line, its thumb on the beat, and a bass. */
export const bossaBand: BandMaker = (grid, random) => {
  const comp = weightedChoice(fingerPatterns, ({ weight }) => weight, random).bars;
  const low = weightedChoice(bassPatterns, ({ weight }) => weight, random).notes;
  let bar = -1;
  let isEarly = false;
  let voicing: readonly number[] | null = null;
  const grip = (chord: ChordRecord) => (voicing = bossaVoicing(chord, voicing));

  if (grid.beats !== 4) {
    return (chord) => {
      const notes = grip(chord);
      const chords = beatsOf(grid).flatMap((start) =>
        strike(notes, {
          start,
          len: grid.beat - 1,
          level: start === 0 ? 0.21 : 0.17,
          role: 'chord',
        }),
      );
      return [
        ...chords,
        { start: 0, len: 0, midi: noteAbove(chord.root, 33), level: 0.62, role: 'bass' },
      ];
    };
  }

  return (chord, following) => {
    bar += 1;
    const next = grid.isWhole ? following : chord;
    const { mid } = chord;
    const events: SongEvent[] = [];
    const hits = readRhythm(bar % 2 === 0 ? comp[0] : comp[1]);
    for (const { start, len } of hits) {
      if (start === 0 && isEarly) continue;
      const notes = grip(start >= 14 ? next : (start >= 6 && mid) || chord);
      const level = (start % 4 === 0 ? 0.2 : 0.23) + random() * 0.02;
      events.push(
        ...notes.map(
          (midi, string) => ({ start, len, midi, level, delay: string * 0.004, role }) as const,
        ),
      );
    }
    isEarly = grid.isWhole && hits.some(({ start }) => start >= 14);
    for (const start of [0, 8]) {
      events.push({ start, len: 7, midi: thumb(chord, start), level: 0.3, role });
    }
    for (const { start, note, level } of low) {
      events.push({ start, len: 0, midi: bass(note, chord, next, start), level, role: 'bass' });
    }
    return events;
  };
};

const role = 'chord';

/** The root, and in the middle of the bar the fifth below it. */
function thumb(chord: ChordRecord, start: number): number {
  const sounding = (start === 8 && chord.mid) || chord;
  const root = noteAbove(sounding.root, 43);
  if (start === 0 || chord.mid) return root;
  const fifth = root + fifthOf(sounding);
  return fifth - 12 >= 40 ? fifth - 12 : fifth;
}

function bass(note: LowNote['note'], chord: ChordRecord, next: ChordRecord, start: number): number {
  if (note === 'next') return noteAbove(next.root, 33);
  const isMid = start >= 6 && chord.mid !== undefined;
  const root = noteAbove((isMid && chord.mid ? chord.mid : chord).root, 33);
  if (note === 'root' || isMid) return root;
  const fifth = root + fifthOf(chord);
  return fifth > 45 ? fifth - 12 : fifth;
}
