import type {
  ActionChoices,
  MahjongGame,
  MahjongHand,
  MahjongSeat,
  Seat,
  TileId,
  TileKind,
} from '../game-records';
import { nextSeat, seatAt } from './seats';
import { shanten, waitKinds } from './shanten';
import { isHonour, kindCounts, kindNumber, tileKind } from './tiles';
import { scoreWin } from './win-score';

const noChoices: ActionChoices = {
  discard: [],
  riichi: [],
  tsumo: false,
  ankan: [],
  shouminkan: [],
  ron: false,
  pon: false,
  daiminkan: false,
  chi: [],
};

/** What a declared riichi lays on the table. */
export const riichiStick = 1000;
const riichiWall = 4;
/** One at the deal and one for each kan. */
export const mostIndicators = 5;

/** What a seat may do now: in its turn, or with a discard that it hasn't answered yet. */
export function actionChoices(game: MahjongGame, seat: Seat): ActionChoices {
  const { hand, over } = game;
  if (!hand || over) return noChoices;
  if (hand.phase === 'discard' && hand.turn === seat) return turnChoices(game, hand);
  const { phase, discard, claims } = hand;
  const isAsked = phase === 'call' && discard && discard.seat !== seat && !claims[seat];
  return isAsked ? callChoices(game, hand, discard, seat) : noChoices;
}

export const hasCallOption = ({ ron, pon, daiminkan, chi }: ActionChoices): boolean =>
  ron || pon || daiminkan || chi.length > 0;

function turnChoices(game: MahjongGame, hand: MahjongHand): ActionChoices {
  const { turn, drawn, via, wall, dora, kuikae } = hand;
  const seat = seatAt(hand, turn);
  const { hand: held, melds, riichi } = seat;
  const isAfterDraw = via !== 'call';
  const mayRiichi =
    riichi === 0 &&
    isAfterDraw &&
    melds.every(({ type }) => type === 'ankan') &&
    (game.players[turn]?.score ?? 0) >= riichiStick &&
    wall.length >= riichiWall;
  const mayKan = isAfterDraw && wall.length > 0 && dora < mostIndicators;
  return {
    ...noChoices,
    discard:
      riichi > 0 && drawn !== null
        ? [drawn]
        : held.filter((tile) => !kuikae.includes(tileKind(tile))),
    riichi: mayRiichi
      ? held.filter((tile) => shanten(without(held, [tile]), melds.length) === 0)
      : [],
    tsumo:
      isAfterDraw &&
      drawn !== null &&
      shanten(held, melds.length) === -1 &&
      scoreWin(game, turn, drawn, null) !== null,
    ankan: mayKan ? concealedKans(seat, drawn) : [],
    shouminkan: mayKan && riichi === 0 ? addedKans(seat) : [],
  };
}

/** In riichi only a kan of the drawn tile that leaves the hand waiting for the same. */
function concealedKans(seat: MahjongSeat, drawn: TileId | null): readonly TileKind[] {
  const kinds = kindCounts(seat.hand).flatMap((count, kind) => (count === 4 ? [kind] : []));
  if (seat.riichi === 0) return kinds;
  return kinds.filter(
    (kind) => drawn !== null && tileKind(drawn) === kind && keepsWaits(seat, drawn),
  );
}

function keepsWaits({ hand, melds }: MahjongSeat, drawn: TileId): boolean {
  const before = waitKinds(without(hand, [drawn]), melds.length);
  const others = hand.filter((tile) => tileKind(tile) !== tileKind(drawn));
  const after = waitKinds(others, melds.length + 1);
  return before.length > 0 && before.join() === after.join();
}

const addedKans = ({ hand, melds }: MahjongSeat): readonly TileKind[] =>
  melds
    .filter(({ type }) => type === 'pon')
    .map(({ tiles }) => tileKind(tiles[0] ?? 0))
    .filter((kind) => hand.some((tile) => tileKind(tile) === kind));

function callChoices(
  game: MahjongGame,
  hand: MahjongHand,
  { seat: from, tile }: { readonly seat: Seat; readonly tile: TileId },
  seat: Seat,
): ActionChoices {
  const own = seatAt(hand, seat);
  const kind = tileKind(tile);
  const ron = mayRon(own, kind) && scoreWin(game, seat, tile, from) !== null;
  if (own.riichi > 0 || hand.wall.length === 0) return { ...noChoices, ron };

  const same = own.hand.filter((one) => tileKind(one) === kind);
  const isCallable = (taken: readonly TileId[]) => {
    const banned = kuikaeKinds(kind, taken);
    return without(own.hand, taken).some((one) => !banned.includes(tileKind(one)));
  };
  return {
    ...noChoices,
    ron,
    pon: same.length >= 2 && isCallable(same.slice(0, 2)),
    daiminkan: same.length === 3 && hand.dora < mostIndicators,
    chi: seat === nextSeat(from) ? chiPairs(own.hand, kind).filter(isCallable) : [],
  };
}

/** Nobody wins with a discard while a tile of theirs lies in the pond, or after they let one pass. */
function mayRon({ hand, melds, discards, furiten, lockedFuriten }: MahjongSeat, kind: TileKind) {
  if (furiten || lockedFuriten) return false;
  const waits = waitKinds(hand, melds.length);
  return waits.includes(kind) && !discards.some(({ tile }) => waits.includes(tileKind(tile)));
}

function chiPairs(held: readonly TileId[], kind: TileKind): readonly (readonly [TileId, TileId])[] {
  if (isHonour(kind)) return [];
  const shapes = [
    [-2, -1],
    [-1, 1],
    [1, 2],
  ] as const;
  const tileAt = (steps: number): TileId | undefined => {
    const number = kindNumber(kind) + steps;
    const isInSuit = number >= 1 && number <= 9;
    return isInSuit ? held.find((tile) => tileKind(tile) === kind + steps) : undefined;
  };
  return shapes.flatMap(([first, second]) => {
    const [one, other] = [tileAt(first), tileAt(second)];
    return one === undefined || other === undefined ? [] : [[one, other] as const];
  });
}

/** The kinds that can't be discarded after a call: the called one, and the one that its run could have had instead. */
export function kuikaeKinds(called: TileKind, taken: readonly TileId[]): readonly TileKind[] {
  const kinds = taken.map(tileKind);
  const number = kindNumber(called);
  const isLowest = kinds.every((kind) => kind > called);
  const isHighest = kinds.every((kind) => kind < called);
  if (isLowest && number + 3 <= 9) return [called, called + 3];
  if (isHighest && number - 3 >= 1) return [called, called - 3];
  return [called];
}

export const without = (held: readonly TileId[], taken: readonly TileId[]): readonly TileId[] =>
  held.filter((tile) => !taken.includes(tile));
