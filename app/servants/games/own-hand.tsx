import type { MahjongHand, TileId } from '~/guild/games/game-records';
import { seatAt } from '~/guild/games/mahjong/seats';
import { tileName } from '~/guild/games/mahjong/tiles';

import { useCellKeys } from './cell-keys';
import { Melds, TileFace } from './tile-face';

interface OwnHandProps {
  readonly hand: MahjongHand;
  /** The tiles that may be discarded now. */
  readonly open: readonly TileId[];
  /** The discard declares riichi. */
  readonly declares: boolean;
  readonly onDiscard: (tile: TileId) => void;
}

/** The user's tiles: pressed, one is discarded. The one just drawn lies apart. */
export function OwnHand({ hand, open, declares, onDiscard }: OwnHandProps) {
  const { at, keys } = useCellKeys(0);
  const { hand: held, melds } = seatAt(hand, 0);
  const drawn = hand.phase === 'discard' && hand.turn === 0 ? hand.drawn : null;
  const tiles = held.filter((tile) => tile !== drawn);
  if (drawn !== null) tiles.push(drawn);
  const stop = Math.min(at, tiles.length - 1);
  return (
    <div
      className={declares ? 'vk-hand is-choosing' : 'vk-hand'}
      role="group"
      aria-label="내 손패"
      {...keys}
    >
      {tiles.map((tile, index) => {
        const isOpen = open.includes(tile);
        const name = tileName(tile);
        return (
          <button
            key={tile}
            type="button"
            className={tile === drawn ? 'is-drawn' : undefined}
            tabIndex={index === stop ? 0 : -1}
            aria-label={tile === drawn ? `쯔모 ${name}` : name}
            title={name}
            // Not disabled: the arrow keys go on from there.
            aria-disabled={!isOpen || undefined}
            onClick={() => isOpen && onDiscard(tile)}
          >
            <TileFace tile={tile} isNamed />
          </button>
        );
      })}
      <Melds melds={melds} />
    </div>
  );
}
