import type { SongState } from '../song/song-records';
import type { PieceRecord } from './piece-record';

/** JSON leaves these out: they belong to the hour in which the song was played. */
const passing = {
  nid: undefined,
  progName: undefined,
  autoKey: undefined,
  autoNodes: undefined,
  autoParts: undefined,
  drumFeel: undefined,
};

/**
 * A song as files hold it, and how many passes are left of its progression. What the record shares with the song
 * never changes.
 */
export const snapshot = (song: SongState, reps: number): PieceRecord => ({
  ...song,
  ...passing,
  nodes: song.nodes.map((node) => ({ ...node, loopWas: undefined })),
  mono: song.mono || undefined,
  drumKit: song.drumKit || undefined,
  fxOff: Object.fromEntries(song.fxOff.map((effect) => [effect, true])),
  reps,
});
