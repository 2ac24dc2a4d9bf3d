import { scoreWinds, type Ruleset, type ScoreWind } from './score-request';

export interface SeatPayment {
  /** Who pays. */
  readonly seat: ScoreWind;
  readonly value: number;
}

interface HandWorth {
  readonly han: number;
  readonly fu: number;
  /** How many yakuman the hand counts as; 0 for an ordinary hand. */
  readonly yakuman: number;
}

export function basicPoints(
  { han, fu, yakuman }: HandWorth,
  { kazoeYakuman, kiriageMangan }: Pick<Ruleset, 'kazoeYakuman' | 'kiriageMangan'>,
): number {
  if (yakuman > 0) return 8000 * yakuman;
  if (han >= 13 && kazoeYakuman) return 8000;
  if (han >= 11) return 6000;
  if (han >= 8) return 4000;
  if (han >= 6) return 3000;
  if (han >= 5) return 2000;
  const isRoundedUp = (han === 4 && fu === 30) || (han === 3 && fu === 60);
  return kiriageMangan && isRoundedUp ? 2000 : Math.min(fu * 2 ** (2 + han), 2000);
}

/** What the others pay the winner: all of them for a drawn tile, else the one `from` whom it came. */
export function seatPayments(
  basic: number,
  winner: ScoreWind,
  from: ScoreWind | null,
): SeatPayment[] {
  const isDealer = winner === 'east';
  const pay = (times: number) => Math.ceil((times * basic) / 100) * 100;
  return scoreWinds
    .filter((seat) => seat !== winner && (from === null || seat === from))
    .map((seat) => ({
      seat,
      value: from ? pay(isDealer ? 6 : 4) : pay(isDealer || seat === 'east' ? 2 : 1),
    }));
}
