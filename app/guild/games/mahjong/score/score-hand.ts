import { nextKind } from '../tiles';
import { countFu, type FuCount } from './fu';
import { finalWaitCodes, handShapes, type HandShape } from './hand-readings';
import { basicPoints, seatPayments, type SeatPayment } from './payments';
import { requestErrors } from './request-check';
import { makeScoreSituation, type ScoreRequest, type ScoreSituation } from './score-request';
import { codeKind, isRedCode, type TileCode } from './tile-codes';
import { shapeCodes, yakuOf, type ScoreYaku } from './yaku';

interface HandWin extends FuCount {
  readonly winningTile: ScoreRequest['winningTile'];
  readonly gameState: ScoreSituation;
  readonly yaku: readonly ScoreYaku[];
  /** With all dora; only these for a limit hand. */
  readonly han: number;
  readonly limit?: string;
  readonly dora: number;
  /** Red fives. */
  readonly akadora: number;
  readonly uradora: number;
  readonly basicPoints: number;
  readonly seatPayments: readonly SeatPayment[];
  readonly totalWinnings: number;
}

export type HandReading = HandShape & HandWin;

interface ScoreResult {
  readonly valid: boolean;
  /** What is wrong with the request or the hand, for developers. */
  readonly errors: readonly string[];
  /** What the hand waited for. */
  readonly finalWait: { readonly tiles: readonly TileCode[]; readonly sideCount: number };
  /** Every reading with a yaku, the dearest first. */
  readonly handInterpretations: readonly HandReading[];
}

const limitNames = ['yakuman', 'double-yakuman', 'triple-yakuman', 'quadruple-yakuman'];

/** Whether a hand is won with the tile, and what it is worth in every way in which it can be read. */
export function scoreHand(request: ScoreRequest): ScoreResult {
  const situation = makeScoreSituation(request.gameState);
  const refused = (errors: readonly string[], waits: readonly TileCode[] = []): ScoreResult => ({
    valid: false,
    errors,
    finalWait: { tiles: waits, sideCount: waits.length },
    handInterpretations: [],
  });

  const errors = requestErrors(request, situation);
  if (errors.length > 0) return refused(errors);

  const { closedTiles, openMelds = [], winningTile } = request;
  const waits = finalWaitCodes(closedTiles, openMelds, situation.ruleset);
  const shapes = handShapes(closedTiles, openMelds, winningTile.tile, situation.ruleset);
  if (shapes.length === 0) {
    const reason = 'no valid grouping completes with the winning tile.';
    return refused([`Tiles do not form a winning hand: ${reason}`], waits);
  }
  const readings = shapes
    .map((shape) => scoreShape(shape, request, situation))
    .filter(({ yaku }) => yaku.length > 0)
    .toSorted((one, other) => other.basicPoints - one.basicPoints);
  if (readings.length === 0) {
    const reason = 'so it is not a winning hand. Dora alone cannot win.';
    return refused([`Hand has no yaku, ${reason}`], waits);
  }
  return {
    valid: true,
    errors: [],
    finalWait: { tiles: waits, sideCount: waits.length },
    handInterpretations: readings,
  };
}

function scoreShape(
  shape: HandShape,
  { winningTile }: ScoreRequest,
  situation: ScoreSituation,
): HandReading {
  const { ruleset, seatWind, isRiichi, isDoubleRiichi } = situation;
  const tsumo = winningTile.isTsumo === true;
  const yaku = yakuOf(shape, situation, { tile: winningTile.tile, tsumo });
  const pinfu = yaku.some(({ name }) => name === 'pinfu');
  const fuCount = countFu(shape, situation, { tsumo, pinfu });

  const codes = shapeCodes(shape);
  const dora = countDora(codes, situation.doraIndicators);
  const uradora = isRiichi || isDoubleRiichi ? countDora(codes, situation.uradoraIndicators) : 0;
  const akadora = codes.filter(isRedCode).length;
  const han = yaku.reduce((sum, one) => sum + one.han, dora + uradora + akadora);

  const yakuman = yaku.reduce(
    (sum, { limit }) => sum + (limit === 'double-yakuman' ? 2 : limit ? 1 : 0),
    0,
  );
  const limit = limitNames[Math.min(yakuman, limitNames.length) - 1];
  const basic = basicPoints({ han, fu: fuCount.fu, yakuman }, ruleset);
  const payments = seatPayments(basic, seatWind, tsumo ? null : (winningTile.from ?? null));
  return {
    ...shape,
    ...fuCount,
    winningTile,
    gameState: situation,
    yaku,
    han,
    ...(limit !== undefined && { limit }),
    dora,
    akadora,
    uradora,
    basicPoints: basic,
    seatPayments: payments,
    totalWinnings: payments.reduce((sum, { value }) => sum + value, 0),
  };
}

/** A kind that two indicators show counts twice. */
function countDora(codes: readonly TileCode[], indicators: readonly TileCode[]): number {
  const shown = indicators.map((code) => nextKind(codeKind(code)));
  return codes
    .map(codeKind)
    .reduce((sum, kind) => sum + shown.filter((one) => one === kind).length, 0);
}
