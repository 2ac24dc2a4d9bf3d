import { notice } from '~/ui/notices';

import { followLines } from '../composing/line-nodes';
import { audioNow, playOf, type Band } from '../playing/band';
import { onGrid, stepLength } from '../playing/bar-grid';
import type { NodeRecord } from '../song/song-records';
import type { Board } from './board';

export function undoEdit({ band, undo }: Board): void {
  const last = undo.draws === band.draws ? undo.edits.at(-1) : undefined;
  if (!last) {
    notice('더 되돌릴 게 없어요', { timeout: 1500 });
    return;
  }
  undo.edits = undo.edits.slice(0, -1);
  const nid = Math.max(0, ...last.nodes.map(({ id }) => id)) + 1;
  band.song.set((song) => followLines({ ...song, ...last, nid }));
  band.view.set((view) => ({
    ...view,
    selected: last.nodes.some(({ id }) => id === view.selected) ? view.selected : null,
  }));
  band.nodes.clear();
  band.pulses.clear();
  for (const node of last.nodes) startNode(band, node);
}

/** Lets a node begin its pattern with its next step, after all that is planned already. */
export function startNode(band: Band, { id, div }: NodeRecord): void {
  const soon = Math.max(audioNow(band) + 0.05, band.planned);
  playOf(band, id).next = onGrid(band, soon, stepLength(band, div));
}
