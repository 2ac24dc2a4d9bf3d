import type { MahjongGame, MahjongHand, TileId } from '../game-records';
import { allSeats, dealerSeat } from './seats';
import { sortTiles } from './tiles';

/** Numbers from 0 up to 1. */
export type Random = () => number;

const tileCount = 136;
const deadTiles = 14;
const handTiles = 13;

export function shuffledTiles(random: Random): TileId[] {
  const tiles = Array.from({ length: tileCount }, (_, tile) => tile);
  for (let last = tiles.length - 1; last > 0; last--) {
    const other = Math.floor(random() * (last + 1));
    [tiles[last], tiles[other]] = [tiles[other] ?? 0, tiles[last] ?? 0];
  }
  return tiles;
}

/** A hand in which nobody has done anything yet. `held` are the seats' tiles. */
export const newHand = ({
  held,
  ...tiles
}: Pick<MahjongHand, 'wall' | 'dead' | 'turn' | 'drawn'> & {
  readonly held: readonly (readonly TileId[])[];
}): MahjongHand => ({
  seats: held.map((hand) => ({
    hand: sortTiles(hand),
    melds: [],
    discards: [],
    riichi: 0,
    ippatsu: false,
    furiten: false,
    lockedFuriten: false,
  })),
  ...tiles,
  dora: 1,
  phase: 'discard',
  discard: null,
  claims: [],
  via: 'draw',
  called: false,
  kuikae: [],
});

/** The game with its next hand dealt. The dealer holds one tile more, and begins. */
export function dealHand(game: MahjongGame, random: Random): MahjongGame {
  const tiles = shuffledTiles(random);
  const dealer = dealerSeat(game);
  const hand = newHand({
    held: allSeats.map((seat) => {
      // One tile for each seat in turn, beginning with the dealer, who takes the next one after thirteen rounds.
      const place = (seat - dealer + 4) % 4;
      const end = 4 * handTiles + (place === 0 ? 1 : 0);
      return tiles.slice(0, end).filter((_, at) => at % 4 === place);
    }),
    wall: tiles.slice(4 * handTiles + 1, -deadTiles),
    dead: tiles.slice(-deadTiles),
    turn: dealer,
    drawn: tiles[4 * handTiles] ?? null,
  });
  return { ...game, hand, last: null, hands: game.hands + 1 };
}

/** The same game while a hand is still being played, or once there is none left to play. */
export const dealNext = (game: MahjongGame, random: Random): MahjongGame =>
  game.over || game.hand?.phase !== 'end' ? game : dealHand(game, random);
