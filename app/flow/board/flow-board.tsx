import { useEffect, useRef, useState } from 'react';

import { createStore } from '~/base/store';

import { labStore } from '../song/device-choices';
import type { Board } from './board';
import { hint } from './board-hint';
import { resize, type BoardPlaces } from './board-places';
import { BoardSpots } from './board-spots';
import { showBoard } from './live-board';

import './flow-board.css';

interface FlowBoardProps {
  readonly board: Board;
  readonly onShown: (isShown: boolean) => void;
}

/** The song as a sheet of ruled paper: nodes that play, high ones above low ones, and the wires between them. */
export function FlowBoard({ board, onShown }: FlowBoardProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const [places] = useState(() => createStore<BoardPlaces>(resize(0, 0, 0)));
  const shownPlaces = places.use();
  const over = board.hand.use((hand) => hand.drag ?? hand.over?.kind);
  const isHolding = board.band.view.use((view) => view.held !== null);
  useEffect(() => {
    if (!canvas.current) return undefined;
    return showBoard({ board, canvas: canvas.current, places, onShown });
  }, [board, places, onShown]);
  return (
    <div className="vk-flow-board" data-over={isHolding ? 'held' : over}>
      <canvas ref={canvas} />
      <BoardSpots board={board} places={shownPlaces} />
      <BoardHint board={board} />
    </div>
  );
}

function BoardHint({ board }: { readonly board: Board }) {
  const hand = board.hand.use();
  const lab = labStore.use();
  const held = board.band.view.use((view) => view.held);
  const isEmpty = board.band.song.use((song) => song.nodes.length === 0);
  const [before, bold, after] =
    hint(isEmpty ? { ...hand, over: { kind: 'field' } } : hand, lab, held) ?? [];
  if (before === undefined) return null;
  return (
    <p className={isEmpty ? 'vk-empty' : 'vk-flow-hint'}>
      <span>
        {before}
        {bold && <b>{bold}</b>}
        {after}
      </span>
    </p>
  );
}
