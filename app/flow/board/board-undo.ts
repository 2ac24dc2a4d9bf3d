import { notice } from '~/ui/notices';

import { followLines } from '../composing/line-nodes';
import { audioNow, playOf, setFields, type Band } from '../playing/band';
import { onGrid, stepLength } from '../playing/bar-grid';
import { settleKey } from '../playing/key-moves';
import { enterSong } from '../playing/playback';
import type { NodeRecord } from '../song/song-records';
import type { SongEdit } from '../song/song-undo';
import type { Board } from './board';

/** Takes back the last change by hand. After the first one it is the new song that goes, if a changed one went for it. */
export function undoEdit({ band }: Board): void {
  const { edits, left } = band.undo;
  const last = edits.at(-1);
  if (last) {
    band.undo.edits = edits.slice(0, -1);
    bringBack(band, last);
  } else if (left) {
    enterSong(band, left);
    setFields(band.undo, { edits: left.edits, left: null });
  } else notice('더 되돌릴 게 없어요', { timeout: 1500 });
}

function bringBack(band: Band, last: SongEdit): void {
  band.song.set((song) => followLines({ ...song, ...last }));
  if (last.scale !== undefined) settleKey(band);
  if (last.nodes) startAgain(band, last.nodes);
}

function startAgain(band: Band, nodes: readonly NodeRecord[]): void {
  const nid = Math.max(0, ...nodes.map(({ id }) => id)) + 1;
  band.song.set((song) => ({ ...song, nid }));
  band.view.set((view) => ({
    ...view,
    selected: nodes.some(({ id }) => id === view.selected) ? view.selected : null,
  }));
  band.nodes.clear();
  band.pulses.clear();
  for (const node of nodes) startNode(band, node);
}

/** Lets a node begin its pattern with its next step, after all that is planned already. */
export function startNode(band: Band, { id, div }: NodeRecord): void {
  const soon = Math.max(audioNow(band) + 0.05, band.planned);
  playOf(band, id).next = onGrid(band, soon, stepLength(band, div));
}
