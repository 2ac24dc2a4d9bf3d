import type { KeyboardEvent } from 'react';

import { byId } from '../song/song-records';
import { linkFromNode, type Board } from './board';
import { dropNode, nudgeNode, toggleMute } from './board-edits';
import { undoEdit } from './board-undo';
import { putDown } from './held-press';

const arrows = new Map([
  ['ArrowUp', { notes: 1, hundredths: 0 }],
  ['ArrowDown', { notes: -1, hundredths: 0 }],
  ['ArrowLeft', { notes: 0, hundredths: -2 }],
  ['ArrowRight', { notes: 0, hundredths: 2 }],
]);

/** The keys that edit the board. True when the key was one of them. */
export function pressBoardKey(board: Board, event: KeyboardEvent): boolean {
  const { key, code, ctrlKey, metaKey, altKey, shiftKey } = event;
  if (ctrlKey || metaKey) {
    if (code !== 'KeyZ' || shiftKey) return false;
    undoEdit(board);
    return true;
  }
  const { selected } = board.band.view.get();
  const node = selected === null ? undefined : byId(board.band.song.get(), selected);
  if (altKey || !node) return false;
  const arrow = arrows.get(key);
  if (arrow) nudgeNode(board, node, { ...arrow, goesOn: event.repeat });
  else if (key === 'Delete' || key === 'Backspace') dropNode(board, node.id);
  // By its place on the keyboard: with Korean input on, it types another letter.
  else if (code === 'KeyM') toggleMute(board, node);
  else return false;
  return true;
}

/** Leaves what is in hand: a link that was begun, or else a tool. */
export function leaveBoard(board: Board): void {
  if (board.hand.get().linkFrom !== null) linkFromNode(board, null);
  else putDown(board.band);
}
