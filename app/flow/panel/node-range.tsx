import { useRef } from 'react';

import { SettingRow } from '~/ui/settings-rows';
import { Slider } from '~/ui/slider';

import type { Board } from '../board/board';
import { changeNode } from '../song/song-records';
import { pushUndo } from '../song/song-undo';

interface NodeRangeProps {
  readonly board: Board;
  readonly id: number;
  readonly label: string;
  /** From 0 to 1. */
  readonly value: number;
  readonly field: 'vol' | 'depth';
}

/** Sets an amount of a node. Undo takes back a whole movement, not each of its steps. */
export function NodeRange({ board, id, label, value, field }: NodeRangeProps) {
  const isMoving = useRef(false);
  const letGo = () => {
    isMoving.current = false;
  };
  const move = (next: number) => {
    if (!isMoving.current) pushUndo(board.band);
    isMoving.current = true;
    board.band.song.set((song) => changeNode(song, id, { [field]: next / 100 }));
  };
  const percent = Math.round(100 * value);
  return (
    <div onPointerUp={letGo} onKeyUp={letGo} onBlur={letGo}>
      <SettingRow label={label} note={percent}>
        <Slider label={label} value={percent} onChange={move} />
      </SettingRow>
    </div>
  );
}
