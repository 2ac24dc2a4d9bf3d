import { songMeters, type MeterName } from '../tables/song-meters';
import { bandWith, lostWhenKept, type Mood } from './kept-songs';
import { readBars } from './read-score';

/** What is known of a mood's songs by reading them. */
export interface ScoreFigures {
  readonly score: string;
  /** How many songs were kept and taken out again, and in which ways another one came back. */
  readonly kept: number;
  readonly lostSongs: readonly string[];
  /** The share of the players' notes, in percent, that are missing after so many bars of the song form. */
  readonly lostNotes: number;
  /** The share of bars, in percent, in which a player begins with the bar. */
  readonly downbeats: readonly (readonly [meter: MeterName, share: number])[];
}

const longPlay = 200;
/** One song for each hour of a week. */
const songsOfWeek = 168;
const meters = Object.keys(songMeters) as MeterName[];

export function readMood(mood: Mood, moodCount: number): ScoreFigures {
  const count = Math.ceil(songsOfWeek / moodCount);
  const seeds = Array.from({ length: count }, (_, place) => `week${place}`);
  const macros = ['random', 'form'] as const;

  const long = readBars(bandWith(mood, 'abc123', 'form'), longPlay);
  const last = long.slice(-16);
  const lost = last.reduce((sum, bar) => sum + bar.lost, 0);
  const heard = last.reduce((sum, bar) => sum + bar.notes.length, 0);
  return {
    score: mood.name,
    kept: seeds.length * macros.length,
    lostSongs: seeds.flatMap((seed) => macros.flatMap((macro) => lostWhenKept(mood, seed, macro))),
    lostNotes: (100 * lost) / Math.max(1, lost + heard),
    downbeats: meters.map((meter) => {
      const band = bandWith(mood, 'abc123', 'random');
      band.song.set((song) => ({ ...song, meter }));
      const bars = readBars(band, 64);
      return [meter, (100 * bars.filter(({ hasDownbeat }) => hasDownbeat).length) / bars.length];
    }),
  };
}

const nameWidth = 26;
const width = 9;

/** Moods whose songs have no players have no figures of them. */
export function scoreTable(moods: readonly ScoreFigures[]): string {
  const titles = ['kept', 'lost', 'notes -%', ...meters.map((meter) => `${meter} 1 %`)];
  return [
    ''.padEnd(nameWidth) + titles.map((title) => title.padStart(width)).join(''),
    ...moods.map(({ score, kept, lostSongs, lostNotes, downbeats }) => {
      const shares = downbeats.some(([, share]) => share > 0)
        ? [lostNotes, ...downbeats.map(([, share]) => share)].map((share) => share.toFixed(1))
        : [];
      const cells = [String(kept), String(lostSongs.length), ...shares];
      return score.padEnd(nameWidth) + cells.map((cell) => cell.padStart(width)).join('');
    }),
    ...moods.flatMap(({ lostSongs }) => lostSongs.map((song) => `! ${song}`)),
  ].join('\n');
}
