import type { ChordRecord } from '../harmony/scale-chords';
import { weightedChoice } from '../harmony/weighted-choice';
import type { SongEvent } from '../song/song-events';
import { beatsOf, strike, type BandMaker } from './accompanist';
import { bossaVoicing, hasInterval, pcAbove } from './close-voicing';
import { readRhythm } from './melody-grid';

/** What the fingers play, in two bars that take turns. */
const BOSSA_COMP = [
  { w: 3, bars: ['o--.o--...o--.o--', '..o---..o--.o--.'] },
  { w: 2.2, bars: ['o----.o----.o---', '....o----.o----.'] },
  { w: 1.8, bars: ['o--...o--.o--.o--', '....o--.o-o---..'] },
  { w: 1.6, bars: ['o----.o--.o----.', '..o--.o----.o--.'] },
] as const;

interface LowNote {
  readonly s: number;
  readonly note: 'root' | 'fifth' | 'next';
  readonly v: number;
}

const BOSSA_LOW: readonly { readonly w: number; readonly notes: readonly LowNote[] }[] = [
  {
    w: 3,
    notes: [
      { s: 0, note: 'root', v: 0.62 },
      { s: 6, note: 'fifth', v: 0.34 },
      { s: 8, note: 'fifth', v: 0.54 },
      { s: 14, note: 'next', v: 0.4 },
    ],
  },
  {
    w: 2,
    notes: [
      { s: 0, note: 'root', v: 0.62 },
      { s: 8, note: 'fifth', v: 0.54 },
      { s: 14, note: 'next', v: 0.38 },
    ],
  },
  {
    w: 1.5,
    notes: [
      { s: 0, note: 'root', v: 0.62 },
      { s: 6, note: 'root', v: 0.32 },
      { s: 8, note: 'fifth', v: 0.54 },
    ],
  },
];

const fifthOf = (chord: ChordRecord): number =>
  !hasInterval(chord, 7) && hasInterval(chord, 6) ? 6 : 7;

/** A nylon guitar whose chords run ahead of the bar line, its thumb on the beat, and a bass. */
export const bossaBand: BandMaker = (grid, rnd) => {
  const comp = weightedChoice(BOSSA_COMP, ({ w }) => w, rnd).bars;
  const low = weightedChoice(BOSSA_LOW, ({ w }) => w, rnd).notes;
  let bar = -1;
  let isEarly = false;
  let voicing: readonly number[] | null = null;
  const grip = (chord: ChordRecord) => (voicing = bossaVoicing(chord, voicing));

  if (grid.beats !== 4) {
    return (chord) => {
      const notes = grip(chord);
      const chords = beatsOf(grid).flatMap((s) =>
        strike(notes, { s, len: grid.beat - 1, v: s === 0 ? 0.21 : 0.17, role: 'chord' }),
      );
      return [...chords, { s: 0, len: 0, m: pcAbove(chord.root, 33), v: 0.62, role: 'bass' }];
    };
  }

  return (chord, following) => {
    bar += 1;
    const next = grid.isWhole ? following : chord;
    const { mid } = chord;
    const events: SongEvent[] = [];
    const hits = readRhythm(bar % 2 === 0 ? comp[0] : comp[1]);
    for (const { s, len } of hits) {
      if (s === 0 && isEarly) continue;
      const notes = grip(s >= 14 ? next : (s >= 6 && mid) || chord);
      const v = (s % 4 === 0 ? 0.2 : 0.23) + rnd() * 0.02;
      events.push(
        ...notes.map((m, string) => ({ s, len, m, v, d: string * 0.004, role }) as const),
      );
    }
    isEarly = grid.isWhole && hits.some(({ s }) => s >= 14);
    for (const s of [0, 8]) events.push({ s, len: 7, m: thumb(chord, s), v: 0.3, role });
    for (const { s, note, v } of low) {
      events.push({ s, len: 0, m: bass(note, chord, next, s), v, role: 'bass' });
    }
    return events;
  };
};

const role = 'chord';

/** The root, and in the middle of the bar the fifth below it. */
function thumb(chord: ChordRecord, s: number): number {
  const sounding = (s === 8 && chord.mid) || chord;
  const root = pcAbove(sounding.root, 43);
  if (s === 0 || chord.mid) return root;
  const fifth = root + fifthOf(sounding);
  return fifth - 12 >= 40 ? fifth - 12 : fifth;
}

function bass(note: LowNote['note'], chord: ChordRecord, next: ChordRecord, s: number): number {
  if (note === 'next') return pcAbove(next.root, 33);
  const isMid = s >= 6 && chord.mid !== undefined;
  const root = pcAbove((isMid && chord.mid ? chord.mid : chord).root, 33);
  if (note === 'root' || isMid) return root;
  const fifth = root + fifthOf(chord);
  return fifth > 45 ? fifth - 12 : fifth;
}
