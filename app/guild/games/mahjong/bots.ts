import type {
  MahjongAction,
  MahjongGame,
  MahjongHand,
  Seat,
  TileId,
  TileKind,
} from '../game-records';
import { actionChoices, without } from './action-choices';
import type { Random } from './deal';
import { seatAt, seatWind } from './seats';
import { bestAfterDiscard, shanten, ukeire } from './shanten';
import { discardDanger, threateningSeats, visibleCounts } from './tile-danger';
import { doraIndicators, isHonour, isOuter, isRedFive, nextKind, tileKind } from './tiles';

interface Candidate {
  readonly tile: TileId;
  /** What the hand without the tile is like. */
  readonly shanten: number;
  readonly accepted: number;
  /** How much the tile is worth keeping. */
  readonly keep: number;
}

/** How often a discard is left to chance, below each strength. */
const slips = [
  [3, 0.3],
  [6, 0.12],
  [10, 0.04],
] as const;

const pass: MahjongAction = { t: 'pass' };

/** What a seat that nobody plays does. It looks at what a player there could see, and at nothing else. */
export function botAction(
  game: MahjongGame,
  seat: Seat,
  strength: number,
  random: Random,
): MahjongAction {
  const { hand } = game;
  if (!hand) return pass;
  return hand.phase === 'call'
    ? answerFor(game, hand, seat, strength, random)
    : discardFor(game, hand, seat, strength, random);
}

/** Whether a triplet of the kind is worth something to the seat by itself. */
const isValueHonour = (game: MahjongGame, seat: Seat, kind: TileKind): boolean =>
  kind >= 31 || kind === 27 + seatWind(game, seat) || kind === 27 + game.round.wind;

function answerFor(
  game: MahjongGame,
  hand: MahjongHand,
  seat: Seat,
  strength: number,
  random: Random,
): MahjongAction {
  const { ron, pon, chi } = actionChoices(game, seat);
  if (ron) return { t: 'ron' };
  const kind = tileKind(hand.discard?.tile ?? 0);
  if (pon && isValueHonour(game, seat, kind) && random() < (strength < 3 ? 0.6 : 0.95)) {
    return { t: 'pon' };
  }

  const { hand: held, melds } = seatAt(hand, seat);
  const hasValue = melds.some(
    ({ type, tiles }) => type !== 'chi' && isValueHonour(game, seat, tileKind(tiles[0] ?? 0)),
  );
  if (!hasValue || strength < 5) return pass;
  const now = shanten(held, melds.length);
  const helps = (taken: readonly TileId[]) =>
    bestAfterDiscard(without(held, taken), melds.length + 1) < now;
  const same = held.filter((tile) => tileKind(tile) === kind).slice(0, 2);
  if (pon && helps(same)) return { t: 'pon' };
  const tiles = chi.find(helps);
  return tiles ? { t: 'chi', tiles } : pass;
}

function discardFor(
  game: MahjongGame,
  hand: MahjongHand,
  seat: Seat,
  strength: number,
  random: Random,
): MahjongAction {
  const choices = actionChoices(game, seat);
  if (choices.tsumo) return { t: 'tsumo' };
  const [firstAllowed] = choices.discard;
  if (firstAllowed === undefined) return pass;
  if (seatAt(hand, seat).riichi > 0) {
    return { t: 'discard', tile: hand.drawn ?? firstAllowed, riichi: false };
  }

  const candidates = candidatesOf(game, hand, seat, choices.discard).toSorted(
    (one, other) =>
      one.shanten - other.shanten || other.accepted - one.accepted || one.keep - other.keep,
  );
  const [, slip] = slips.find(([below]) => strength < below) ?? [0, 0];
  const place = random() < slip ? Math.floor(random() * candidates.length) : 0;
  const wished = candidates[place];
  if (!wished) return pass;

  const chosen = defends(hand, seat, strength, wished.shanten)
    ? (safest(hand, seat, candidates) ?? wished)
    : wished;
  const riichi = chosen.shanten === 0 && choices.riichi.includes(chosen.tile);
  return { t: 'discard', tile: chosen.tile, riichi };
}

/** One tile of each kind that may go, a red five only where no other is left. */
function candidatesOf(
  game: MahjongGame,
  hand: MahjongHand,
  seat: Seat,
  allowed: readonly TileId[],
): readonly Candidate[] {
  const { hand: held, melds } = seatAt(hand, seat);
  const visible = visibleCounts(hand);
  const doraKinds = doraIndicators(hand).map((tile) => nextKind(tileKind(tile)));
  const worth = (kind: TileKind): number => {
    const dora = doraKinds.includes(kind) ? 4 : 0;
    if (isHonour(kind)) return dora + (isValueHonour(game, seat, kind) ? 2 : 0);
    return dora + (isOuter(kind) ? 1 : 3);
  };
  return [...new Set(allowed.map(tileKind))].map((kind) => {
    const same = allowed.filter((tile) => tileKind(tile) === kind);
    const tile = same.find((one) => !isRedFive(one)) ?? same[0] ?? 0;
    const rest = without(held, [tile]);
    return {
      tile,
      shanten: shanten(rest, melds.length),
      accepted: ukeire(rest, melds.length, visible).count,
      keep: worth(kind),
    };
  });
}

/** Strong bots give up a hand that is too far from winning once somebody else is about to. */
function defends(hand: MahjongHand, seat: Seat, strength: number, left: number): boolean {
  if (strength < 6 || left < (strength < 12 ? 2 : 1)) return false;
  return threateningSeats(hand, seat).length > 0;
}

function safest(
  hand: MahjongHand,
  seat: Seat,
  candidates: readonly Candidate[],
): Candidate | undefined {
  const threats = threateningSeats(hand, seat);
  const danger = new Map(
    candidates.map(({ tile }) => [
      tile,
      Math.max(...threats.map((threat) => discardDanger(hand, threat, tile))),
    ]),
  );
  const dangerOf = ({ tile }: Candidate) => danger.get(tile) ?? 0;
  return candidates.toSorted(
    (one, other) =>
      dangerOf(one) - dangerOf(other) ||
      one.shanten - other.shanten ||
      other.accepted - one.accepted,
  )[0];
}
