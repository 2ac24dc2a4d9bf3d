import type { MahjongMeld, TileId } from '~/guild/games/game-records';
import { isRedFive, kindNumber, kindSuit, tileKind, tileName } from '~/guild/games/mahjong/tiles';

import { tileDrawing } from './tile-drawing';

import './tile-face.css';

interface TileFaceProps {
  /** Null lies face down. */
  readonly tile: TileId | null;
  /** States: "is-side" lies on its side, "is-dim" was taken, "is-hot" is the one that counts now. */
  readonly state?: string | undefined;
  /** What it lies on has its name. */
  readonly isNamed?: boolean;
}

/** A mahjong tile, as wide as `--tile` says. */
export function TileFace({ tile, state, isNamed = false }: TileFaceProps) {
  if (tile === null) return <span className="vk-tile is-back" aria-hidden />;
  const kind = tileKind(tile);
  const suit = kindSuit(kind);
  const states = [
    `vk-tile is-${suit}`,
    suit === 'z' && `is-z${kindNumber(kind)}`,
    isRedFive(tile) && 'is-aka',
    state,
  ];
  const name = isNamed
    ? { 'aria-hidden': true }
    : { role: 'img', 'aria-label': tileName(tile), title: tileName(tile) };
  return (
    <span className={states.filter(Boolean).join(' ')} {...name}>
      <svg viewBox="0 0 50 68" aria-hidden>
        {tileDrawing(tile)}
      </svg>
    </span>
  );
}

/** What a seat called or declared. The called tile lies on its side. */
export const Melds = ({ melds }: { readonly melds: readonly MahjongMeld[] }) =>
  melds.length > 0 && (
    <div className="vk-melds">
      {melds.map(({ type, tiles, from, called }) => (
        <span key={tiles.join()} role="group">
          {tiles.map((tile, index) => (
            <TileFace
              key={tile}
              tile={type === 'ankan' && (index === 0 || index === 3) ? null : tile}
              state={from !== null && tile === called ? 'is-side' : undefined}
            />
          ))}
        </span>
      ))}
    </div>
  );
