import { createStore, type Store } from '~/base/store';

import type { Band } from '../playing/band';
import { byId, type LinkRecord } from '../song/song-records';
import type { Point } from './board-places';

/** What lies under the pointer. */
export type BoardTarget =
  | { readonly kind: 'node' | 'handle'; readonly id: number }
  | { readonly kind: 'link'; readonly link: LinkRecord }
  | { readonly kind: 'field' };

/** What the hand does on the board. */
export interface BoardHand {
  readonly over: BoardTarget | null;
  /** The node from which the next press makes a link, or from which one is being drawn. */
  readonly linkFrom: number | null;
  /** What is being dragged: the linked end, or a node. */
  readonly drag: 'link' | 'move' | null;
  /** Where the pointer is while a link is in hand. */
  readonly pointer: Point | null;
  /** The node whose panel is open: the selected one, as soon as the press that selected it is over. */
  readonly opened: number | null;
}

/** A band's board, and what is being done on it. */
export interface Board {
  readonly band: Band;
  readonly hand: Store<BoardHand>;
  /** Called with each frame that is drawn, for what moves with the music beside the board. */
  readonly frames: Set<() => void>;
}

const emptyHand: BoardHand = {
  over: null,
  linkFrom: null,
  drag: null,
  pointer: null,
  opened: null,
};

export function makeBoard(band: Band): Board {
  const board: Board = {
    band,
    hand: createStore(emptyHand),
    frames: new Set(),
  };
  let { draws } = band;
  // A link that was begun ends with its node, and with its song: another one has nodes of the same numbers.
  band.song.subscribe(() => {
    const isSameSong = draws === band.draws;
    draws = band.draws;
    const { linkFrom } = board.hand.get();
    if (linkFrom === null || (isSameSong && byId(band.song.get(), linkFrom))) return;
    linkFromNode(board, null);
  });
  return board;
}

export const selectNode = ({ band }: Board, selected: number | null): void =>
  band.view.set((view) => (view.selected === selected ? view : { ...view, selected }));

/** Begins link mode: the next node that is pressed gets the link. Null leaves it. */
export const linkFromNode = ({ hand }: Board, linkFrom: number | null): void =>
  hand.set((now) =>
    now.linkFrom === linkFrom ? now : { ...now, linkFrom, drag: null, pointer: null },
  );
