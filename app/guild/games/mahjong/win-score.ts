import type { MahjongGame, MahjongMeld, Seat, TileId } from '../game-records';
import { scoreHand, type HandReading } from './score/score-hand';
import { makeScoreMeld, scoreWinds, type ScoreMeld, type ScoreWind } from './score/score-request';
import { seatAt, seatWind } from './seats';
import { doraIndicators, tileCode, uraIndicators } from './tiles';

const meldTypes = { chi: 'run', pon: 'triplet' } as const;

/** How a seat's hand pays best when it wins with the tile, drawn or `from` a discarder; null when it doesn't win. */
export function scoreWin(
  game: MahjongGame,
  seat: Seat,
  tile: TileId,
  from: Seat | null,
): HandReading | null {
  const { hand, round } = game;
  if (!hand) return null;
  const { wall, via, called } = hand;
  const { hand: held, melds, discards, riichi, ippatsu } = seatAt(hand, seat);
  const closed = from === null ? held.filter((one) => one !== tile) : held;
  if (closed.length + 3 * melds.length !== 13) return null;

  const windOf = (other: Seat): ScoreWind => scoreWinds[seatWind(game, other)] ?? 'east';
  const toScoreMeld = (meld: MahjongMeld): ScoreMeld =>
    makeScoreMeld({
      type: meld.type === 'chi' || meld.type === 'pon' ? meldTypes[meld.type] : meld.type,
      tiles: meld.tiles.map(tileCode),
      ...(meld.from !== null && { from: windOf(meld.from) }),
      calledIndex: Math.max(0, meld.called === null ? 0 : meld.tiles.indexOf(meld.called)),
    });

  const isTsumo = from === null;
  const isLastTile = wall.length === 0;
  const isFirstDraw = isTsumo && !called && discards.length === 0;
  const wind = windOf(seat);
  const { valid, handInterpretations } = scoreHand({
    closedTiles: closed.map(tileCode),
    openMelds: melds.map(toScoreMeld),
    winningTile: { tile: tileCode(tile), ...(isTsumo ? { isTsumo } : { from: windOf(from) }) },
    gameState: {
      roundWind: scoreWinds[round.wind] ?? 'east',
      seatWind: wind,
      doraIndicators: doraIndicators(hand).map(tileCode),
      uradoraIndicators: riichi > 0 ? uraIndicators(hand).map(tileCode) : [],
      isRiichi: riichi > 0,
      isDoubleRiichi: riichi === 2,
      isIppatsu: riichi > 0 && ippatsu,
      isHaitei: isTsumo && isLastTile && via !== 'rinshan',
      isHoutei: !isTsumo && isLastTile,
      isRinshan: isTsumo && via === 'rinshan',
      isTenhou: isFirstDraw && wind === 'east',
      isChiihou: isFirstDraw && wind !== 'east',
      honbaCount: round.honba,
    },
  });
  return (valid && handInterpretations[0]) || null;
}
