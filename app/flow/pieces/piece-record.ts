import type { SongState } from '../song/song-records';

type FieldOfTheHour = 'nid' | 'progName' | 'autoKey' | 'autoNodes' | 'autoParts' | 'drumFeel';

/**
 * A song as files hold it: a piece of the library, an exported file, the ends of a clip. Whoever gets one from
 * outside has `readPiece` look at it first.
 */
export interface PieceRecord extends Omit<
  SongState,
  FieldOfTheHour | 'mono' | 'drumKit' | 'fxOff'
> {
  readonly mono: true | undefined;
  readonly drumKit: string | undefined;
  readonly fxOff: Readonly<Record<string, true>>;
  /** Passes that are left of the progression. */
  readonly reps: number;
}
