import type { MahjongGame, MahjongHand, MahjongSeat, Seat } from '../game-records';

export const allSeats: readonly Seat[] = [0, 1, 2, 3];
const winds = ['동', '남', '서', '북'];

export const nextSeat = (seat: Seat): Seat => (seat + 1) % 4;

/** The three other seats, in the order in which they play after this one. */
export const seatsAfter = (seat: Seat): readonly Seat[] =>
  [1, 2, 3].map((steps) => (seat + steps) % 4);

/** What lies before a seat. Fails where a damaged record has no such seat. */
export function seatAt({ seats }: Pick<MahjongHand, 'seats'>, seat: Seat): MahjongSeat {
  const found = seats[seat];
  if (!found) throw new Error(`Nobody sits at ${seat}.`);
  return found;
}

type Dealt = Pick<MahjongGame, 'firstDealer' | 'round'>;

export const dealerSeat = ({ firstDealer, round }: Dealt): Seat => (firstDealer + round.kyoku) % 4;

/** 0 East, 1 South, 2 West, 3 North. */
export const seatWind = (game: Dealt, seat: Seat): number => (seat - dealerSeat(game) + 4) % 4;

export const windName = (wind: number): string => winds[wind] ?? '';

/** "동 1국"; a game that is over still names its last hand. */
export const roundName = ({ round }: Pick<MahjongGame, 'round'>): string =>
  `${windName(round.wind)} ${Math.min(round.kyoku, 3) + 1}국`;

/** The seats from the best score to the worst; among equals, whoever dealt earlier goes first. */
export function rankSeats({
  players,
  firstDealer,
}: Pick<MahjongGame, 'players' | 'firstDealer'>): Seat[] {
  const scoreOf = (seat: Seat) => players[seat]?.score ?? 0;
  const distance = (seat: Seat) => (seat - firstDealer + 4) % 4;
  return allSeats.toSorted(
    (one, other) => scoreOf(other) - scoreOf(one) || distance(one) - distance(other),
  );
}
