import type { RepeatMode } from '../tables/music-styles';
import type { SongRole } from './song-records';
import type { ThemeRecord } from './song-theme';

/** A note's place in the bar and its length, in sixteenths. */
export interface RhythmNote {
  readonly start: number;
  readonly len: number;
}

/** A note of a composed bar. */
export interface SongEvent {
  /** Sixteenths from the bar line, and how many of them it lasts; 0 lets it ring. */
  readonly start: number;
  readonly len: number;
  readonly midi: number;
  /** How loud, 0 to 1. */
  readonly level: number;
  /** Who plays it in the band. */
  readonly role?: SongRole;
  /** Seconds by which it comes later: strummed strings. */
  readonly delay?: number;
  /** It belongs to the next bar's chord. */
  readonly isEarly?: boolean;
}

/** One list of notes for each bar of the progression. */
export type SongBars = readonly (readonly SongEvent[])[];

/** How a melody's phrases grow from its theme. */
export interface MelodyGrowth {
  /** How its first phrase goes on, and what a phrase does that contrasts with it. */
  readonly onward: string;
  readonly opposite: string;
  /** The theme's contour; null when the theme was given. */
  readonly shape: string | null;
}

/** What a pass of the progression plays. */
export interface LapPlan {
  readonly bars: SongBars;
  readonly accompaniment: SongBars;
}

/** All that a band plays over one progression. It is plain data, so that a worker can compose it. */
export interface SongPlan extends LapPlan {
  /** What it was composed from. Another text asks for another plan. */
  readonly key: string;
  readonly counter: SongBars;
  readonly theme: ThemeRecord;
  readonly growth: MelodyGrowth;
  readonly vary: RepeatMode;
  /** The later passes, from the calmest on; none when all are the same. */
  readonly laps: readonly LapPlan[];
}
