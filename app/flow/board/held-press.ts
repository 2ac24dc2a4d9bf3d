import { playOf, type Band } from '../playing/band';
import type { HeldTool } from '../playing/held-tool';
import { renderNotes } from '../playing/notes-ahead';
import { byId, changeNode, type NodeRecord } from '../song/song-records';
import { pushUndo } from '../song/song-undo';
import { isPart } from '../tables/device-names';
import type { Board } from './board';
import { placePart } from './board-edits';
import type { Point } from './board-places';

export const putDown = ({ view }: Band): void =>
  view.set((now) => (now.held ? { ...now, held: null } : now));

/** A press on the board with a tool in hand: effects go to the node, parts to the free place. */
export function pressHeld(
  board: Board,
  tool: HeldTool,
  at: { readonly node?: number; readonly place?: Point },
): void {
  const { band } = board;
  if (tool.kind === 'part') {
    if (!at.place) return;
    placePart(board, at.place, tool.id);
    putDown(band);
    return;
  }
  const node = at.node === undefined ? undefined : byId(band.song.get(), at.node);
  if (!node || isPart(node)) return;
  pushUndo(board.band);
  band.song.set((song) => changeNode(song, node.id, changeOf(tool.id, node)));
  playOf(band, node.id).flash = 1;
  renderNotes(band);
}

function changeOf(
  id: Extract<HeldTool, { kind: 'fx' }>['id'],
  { rev }: NodeRecord,
): Partial<NodeRecord> {
  if (id === 'rev') return { rev: !rev };
  return id === 'none' ? { fx: id, fx2: id } : { fx: id };
}
