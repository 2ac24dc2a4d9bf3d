import type { Store } from '~/base/store';

import type { ReadySong } from './song-draws';
import type { SongState } from './song-records';

const mostEdits = 60;

/** What a change by hand took from the song: its board, its chords or other settings. */
export type SongEdit = Partial<SongState>;

export interface SongUndo {
  /** What undo brings back, the last change at the end. */
  edits: readonly SongEdit[];
  /** The last song that somebody had changed before another one took its place. */
  left: (ReadySong & Pick<SongUndo, 'edits'>) | null;
}

export const boardOf = ({ nodes, links }: SongState) => ({ nodes, links });

export const chordsOf = ({ prog, cols, prog2, cols2, progName, hand }: SongState) => ({
  prog,
  cols,
  prog2,
  cols2,
  progName,
  hand,
});

/** To be called before each change by hand that changes something, with all that it takes from the song. */
export function pushUndo(
  { song, undo }: { readonly song: Store<SongState>; readonly undo: SongUndo },
  edit: SongEdit = boardOf(song.get()),
): void {
  undo.edits = [...undo.edits, edit].slice(-mostEdits);
}
