import { fieldsOf } from '~/base/fields';

import type { Board } from '../board/board';
import { followLines } from '../composing/line-nodes';
import { motifVariant } from '../composing/motifs';
import { everyStep, stepMask, stepsOf } from '../composing/step-masks';
import { playOf, type Band } from '../playing/band';
import { onGrid, stepLength } from '../playing/bar-grid';
import { renderNotes } from '../playing/notes-ahead';
import { audition, hear } from '../playing/tap-sound';
import { bankSize } from '../song/grain-shapes';
import { byId, changeNode, type NodeRecord, type SongState } from '../song/song-records';
import { boardOf, pushUndo } from '../song/song-undo';
import { isPitched } from '../tables/instrument-names';

/** Whoever chooses what is chosen already changes nothing, and has nothing to undo. */
const holds = <Whole extends object>(whole: Whole, change: Partial<Whole>): boolean => {
  const fields = fieldsOf(whole);
  return Object.entries(change).every(([name, value]) => fields[name] === value);
};

/** Changes a node from its panel. Undo takes it back. */
export function editNode(board: Board, id: number, change: Partial<NodeRecord>): void {
  const { song } = board.band;
  const node = byId(song.get(), id);
  if (!node || holds(node, change)) return;
  pushUndo(board.band);
  song.set((now) => changeNode(now, id, change));
  renderNotes(board.band);
}

/** The same for what its notes sound like. One of them is played. */
export function editSound(board: Board, id: number, change: Partial<NodeRecord>): void {
  editNode(board, id, change);
  const { band } = board;
  const node = byId(band.song.get(), id);
  if (node && isPitched(node)) hear(band, node);
}

/** A rhythm is never empty: its first step stays. */
export const someSteps = (pat: number, len: number): number => pat & everyStep(len) || 1;

export const editLength = (board: Board, { id, pat }: NodeRecord, len: number): void =>
  editNode(board, id, { len, pat: someSteps(pat, len) });

export function editDivision(board: Board, { id }: NodeRecord, div: number): void {
  editNode(board, id, { div });
  moveToGrid(board.band, id, div);
}

/** Lets a node's next step fall on the grid of its new division. */
export function moveToGrid(band: Band, id: number, div: number): void {
  const play = playOf(band, id);
  play.next = onGrid(band, play.next, stepLength(band, div));
}

/** Changes settings of the whole song that a node's panel shows. Undo brings back what they `were`. */
export function editSong(board: Board, were: Partial<SongState>, change: Partial<SongState>): void {
  const { song } = board.band;
  if (holds(song.get(), change)) return;
  pushUndo(board.band, { ...boardOf(song.get()), ...were });
  song.set((now) => followLines({ ...now, ...change }));
  renderNotes(board.band);
}

/** Gives the node another variant of the song's rhythms, or a rhythm of its own where it doesn't follow them. */
export function drawRhythm(board: Board, { id, len, useMot }: NodeRecord): void {
  const { song, draws } = board.band;
  const { motif, motifs } = song.get();
  if (motif && motifs.length > 0 && useMot) {
    editNode(board, id, motifVariant(motifs, draws));
    return;
  }
  const steps = stepsOf(everyStep(len), len).filter(() => draws.random() < 0.4);
  editNode(board, id, { pat: someSteps(stepMask(...steps), len) });
}

/** Gives the node another height on the board, or another grain where that isn't heard. */
export function changeSound(board: Board, node: NodeRecord): void {
  const { band } = board;
  const { random } = band.world;
  if (isPitched(node)) {
    editSound(board, node.id, { y: 0.1 + 0.8 * random() });
    return;
  }
  const buf = (node.buf + 1 + Math.floor(random() * (bankSize - 1))) % bankSize;
  editNode(board, node.id, { buf });
  audition(band, buf);
}
