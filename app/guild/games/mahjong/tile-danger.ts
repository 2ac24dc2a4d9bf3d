import { clamp } from '~/base/numbers';

import type { MahjongHand, Seat, TileId, TileKind } from '../game-records';
import { allSeats, seatAt } from './seats';
import { doraIndicators, isHonour, kindCounts, kindNumber, tileKind } from './tiles';

/** How many tiles of each kind lie open on the table. */
export const visibleCounts = (hand: MahjongHand): readonly number[] =>
  kindCounts([
    ...hand.seats.flatMap(({ discards }) =>
      discards.filter(({ taken }) => !taken).map(({ tile }) => tile),
    ),
    ...hand.seats.flatMap(({ melds }) => melds.flatMap(({ tiles }) => tiles)),
    ...doraIndicators(hand),
  ]);

/** The other seats that are in riichi, or have called so often that they may be about to win. */
export const threateningSeats = (hand: MahjongHand, seat: Seat): readonly Seat[] =>
  allSeats.filter((other) => {
    const { riichi, melds } = seatAt(hand, other);
    return other !== seat && (riichi > 0 || melds.length >= 3);
  });

/** How likely an opponent wins with a discarded tile: from 0, impossible, to 6. */
export function discardDanger(hand: MahjongHand, opponent: Seat, tile: TileId): number {
  const kind = tileKind(tile);
  const { discards, riichi } = seatAt(hand, opponent);
  const pond = new Set(discards.map((thrown) => tileKind(thrown.tile)));
  if (pond.has(kind)) return 0;
  if (riichi > 0 && isPassedSinceRiichi(hand, opponent, kind)) return 0;

  if (isHonour(kind)) return clamp(4 - (visibleCounts(hand)[kind] ?? 0), 1, 3);
  const number = kindNumber(kind);
  const isTerminal = number === 1 || number === 9;
  // A run that waits for this tile on one side waits for the one three away on the other.
  const isCovered = (number > 6 || pond.has(kind + 3)) && (number < 4 || pond.has(kind - 3));
  if (isCovered) return isTerminal ? 1 : 3;
  if (isTerminal) return 4;
  return number === 2 || number === 8 ? 5 : 6;
}

/** Whether somebody threw the kind since the opponent's riichi, and the opponent didn't win with it. */
function isPassedSinceRiichi(hand: MahjongHand, opponent: Seat, kind: TileKind): boolean {
  const { discards } = seatAt(hand, opponent);
  const since = discards.length - discards.findIndex((thrown) => thrown.riichi);
  return hand.seats.some(
    (other, seat) =>
      seat !== opponent &&
      other.discards.slice(-since).some((thrown) => tileKind(thrown.tile) === kind),
  );
}
