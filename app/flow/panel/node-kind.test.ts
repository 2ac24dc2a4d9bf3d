import { afterEach, expect, test } from 'vitest';

import { noticeStore } from '~/ui/notices';

import type { Board } from '../board/board';
import { placeNode } from '../board/board-edits';
import { undoEdit } from '../board/board-undo';
import { silentBoard } from '../board/test-board';
import { byId, type NodeRecord } from '../song/song-records';
import { setNodeKind, type NodeKind } from './node-kind';
import { editDivision, editLength, editNode } from './panel-edits';

function onlyNode(board: Board): NodeRecord {
  const node = byId(board.band.song.get(), 1);
  if (!node) throw new Error('There is no node');
  return node;
}

const rhythm = ({ len, pat, div }: NodeRecord) => ({ len, pat, div });

afterEach(() => noticeStore.set([]));

test('a loop that played for the band has its old rhythm again', () => {
  const board = silentBoard();
  placeNode(board, { x: 0.5, y: 0.5 });
  editNode(board, 1, { len: 6, pat: 0b10_0101, div: 8, inst: 'piano', arp: true });
  const loop = rhythm(onlyNode(board));
  const become = (kind: NodeKind) => setNodeKind(board, onlyNode(board), kind);

  board.band.song.set((song) => ({ ...song, meter: '5/4' }));
  become('chord');
  expect(onlyNode(board)).toMatchObject({ sing: 'chord', len: 20, div: 16, arp: false });
  become('drums');
  expect(onlyNode(board).inst).toBe('drum');
  expect(board.band.song.get()).toMatchObject({
    drums: true,
    drumPat: { kick: expect.any(Number) },
  });
  undoEdit(board);
  expect(board.band.song.get()).toMatchObject({ drums: false, drumPat: null });
  become('loop');
  expect(onlyNode(board).sing).toBeUndefined();
  become('drums');
  become('loop');
  expect(onlyNode(board).inst).toBe('piano');
  expect(rhythm(onlyNode(board))).toEqual(loop);
  become('lead');
  editNode(board, 1, { inst: 'sax' });
  become('drums');
  become('lead');
  expect(onlyNode(board).inst).toBe('sax');
});

test('a rhythm is never empty, and its next step keeps to the grid', () => {
  const board = silentBoard();
  placeNode(board, { x: 0.5, y: 0.5 });
  editNode(board, 1, { len: 16, pat: 0b1000_0000_0000 });
  editLength(board, onlyNode(board), 8);
  expect(onlyNode(board)).toMatchObject({ len: 8, pat: 1 });
  undoEdit(board);
  expect(onlyNode(board)).toMatchObject({ len: 16, pat: 0b1000_0000_0000 });

  const { band } = board;
  band.nodes.set(1, { step: 0, next: 0.3, wraps: false, loop: 0, steps: [], flash: 0, drift: 1 });
  band.song.set((song) => ({ ...song, bpm: 60 }));
  editDivision(board, onlyNode(board), 4);
  expect(band.nodes.get(1)?.next).toBe(1);
});
