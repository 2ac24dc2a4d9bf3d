import type { HandResult, MahjongGame, MahjongPlayer, Seat, TileId } from '../game-records';
import { riichiStick } from './action-choices';
import { scoreWinds } from './score/score-request';
import { allSeats, dealerSeat, rankSeats, seatAt, seatWind } from './seats';
import { shanten } from './shanten';
import { sortTiles, uraIndicators } from './tiles';
import { scoreWin } from './win-score';

const notenPool = 3000;

/** Ends the hand with a win, with a drawn tile or `from` a discarder. The same game where it is no win. */
export function settleWin(
  game: MahjongGame,
  winner: Seat,
  tile: TileId,
  from: Seat | null,
): MahjongGame {
  const { hand, round } = game;
  const reading = scoreWin(game, winner, tile, from);
  if (!hand || !reading) return game;

  const deltas = allSeats.map(() => 0);
  const repeats = round.honba * (from === null ? 100 : 300);
  for (const payment of reading.seatPayments) {
    const payer = allSeats.find((seat) => scoreWinds[seatWind(game, seat)] === payment.seat) ?? 0;
    deltas[payer] = -(payment.value + repeats);
  }
  const paid = deltas.reduce((sum, delta) => sum - delta, 0);
  const points = paid + round.sticks * riichiStick;
  deltas[winner] = points;

  const { hand: held, melds, riichi } = seatAt(hand, winner);
  return endHand(
    { ...game, round: { ...round, sticks: 0 } },
    {
      kind: from === null ? 'tsumo' : 'ron',
      winner,
      from,
      tile,
      han: reading.han,
      fu: reading.fu,
      yaku: reading.yaku.map(({ name, han }) => ({ name, han })),
      dora: reading.dora,
      aka: reading.akadora,
      ura: reading.uradora,
      limit: reading.limit ?? null,
      points,
      deltas,
      tenpai: allSeats.map(() => false),
      hand: sortTiles(from === null ? held : [...held, tile]),
      melds,
      uraIndicators: riichi > 0 ? uraIndicators(hand) : [],
    },
    winner === dealerSeat(game),
  );
}

/** Ends a hand that nobody won: those who don't wait for a tile pay those who do. */
export function settleDraw(game: MahjongGame): MahjongGame {
  const { hand } = game;
  if (!hand) return game;
  const tenpai = allSeats.map((seat) => {
    const { hand: held, melds } = seatAt(hand, seat);
    return shanten(held, melds.length) === 0;
  });
  const waiting = tenpai.filter(Boolean).length;
  const isPaid = waiting > 0 && waiting < 4;
  return endHand(
    game,
    {
      kind: 'draw',
      winner: null,
      from: null,
      tile: null,
      han: 0,
      fu: 0,
      yaku: [],
      dora: 0,
      aka: 0,
      ura: 0,
      limit: null,
      points: 0,
      deltas: tenpai.map((isWaiting) => {
        if (!isPaid) return 0;
        return isWaiting ? notenPool / waiting : -notenPool / (4 - waiting);
      }),
      tenpai,
      hand: [],
      melds: [],
      uraIndicators: [],
    },
    tenpai[dealerSeat(game)] === true,
  );
}

function endHand(game: MahjongGame, last: HandResult, dealerStays: boolean): MahjongGame {
  const players = game.players.map((player, seat) => gain(player, last.deltas[seat] ?? 0));
  const hand = game.hand && { ...game.hand, phase: 'end' as const };
  return advanceRound({ ...game, players, hand, last }, dealerStays, last.kind === 'draw');
}

const gain = (player: MahjongPlayer, points: number): MahjongPlayer => ({
  ...player,
  score: player.score + points,
});

/** The round is the next hand's from here on, while the last one's result is still shown. */
function advanceRound(game: MahjongGame, dealerStays: boolean, isDraw: boolean): MahjongGame {
  const { round, players } = game;
  const kyoku = round.kyoku + (dealerStays ? 0 : 1);
  const honba = dealerStays || isDraw ? round.honba + 1 : 0;
  const over = kyoku >= 4 || players.some(({ score }) => score < 0);
  if (!over) return { ...game, round: { ...round, kyoku, honba } };

  const [first] = rankSeats(game);
  return {
    ...game,
    over,
    players: players.map((player, seat) =>
      seat === first ? gain(player, round.sticks * riichiStick) : player,
    ),
    round: { ...round, kyoku, honba, sticks: 0 },
  };
}
