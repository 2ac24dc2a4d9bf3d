import { isHonour, kindNumber } from '../tiles';
import {
  scoreWinds,
  type ScoreMeld,
  type ScoreRequest,
  type ScoreSituation,
  type ScoreWind,
} from './score-request';
import { codeKind, isRedCode, isTileCode, kindCode, type TileCode } from './tile-codes';

const suitNames = { m: 'manzu', p: 'pinzu', s: 'souzu' } as const;

const windBefore = (wind: ScoreWind): ScoreWind =>
  scoreWinds[(scoreWinds.indexOf(wind) + 3) % 4] ?? wind;

/** What is wrong with a request, each as a sentence; none where it can be scored. */
export function requestErrors(
  { closedTiles, openMelds = [], winningTile }: ScoreRequest,
  { seatWind, doraIndicators, uradoraIndicators, ruleset }: ScoreSituation,
): string[] {
  const errors: string[] = [];
  const { tile: winning, from, isTsumo } = winningTile;
  if (!winning) errors.push('options.winningTile is not defined');
  if (!from && !isTsumo) errors.push('options.winningTile is neither a `ron` nor a `tsumo`');

  const count = closedTiles.length + 3 * openMelds.length + 1;
  if (count !== 14) errors.push(`Number of tiles is incorrect. Found ${count}.`);

  const unknown = closedTiles.filter((code) => !isTileCode(code));
  if (unknown.length > 0) {
    errors.push(`Some closed tiles are invalid. Invalid tiles: ${unknown.join(',')}.`);
  }
  if (winning && !isTileCode(winning)) errors.push(`Winning tile is invalid. Tile: ${winning}.`);

  for (const meld of openMelds) {
    if (!isMeld(meld)) {
      errors.push(`Invalid meld of type ${meld.type}. Tiles: ${meld.tiles.join(',')}`);
    }
  }
  const before = windBefore(seatWind);
  for (const { type, tiles, from: caller } of openMelds) {
    if (type !== 'run' || caller === before) continue;
    errors.push(
      `A run was called from ${caller}, but a ${seatWind} seat can only chi from ${before}. ` +
        `Tiles: ${tiles.join(',')}`,
    );
  }

  const seen = [
    ...closedTiles,
    winning,
    ...openMelds.flatMap(({ tiles }) => tiles),
    ...doraIndicators,
    ...uradoraIndicators,
  ].filter(isTileCode);
  for (const [suit, name] of Object.entries(suitNames)) {
    const reds = seen.filter((code) => code === `0${suit}`).length;
    const limit = ruleset.akaDora[name];
    if (reds > limit) {
      errors.push(`Too many red fives in ${name}: ${reds} exceeds the ruleset limit of ${limit}.`);
    }
  }
  const counts = new Map<TileCode, number>();
  for (const code of seen.map(plainCode)) counts.set(code, (counts.get(code) ?? 0) + 1);
  const tooMany = [...counts].filter(([, held]) => held > 4);
  if (tooMany.length > 0) {
    const listed = tooMany.map(([code, held]) => `${code} (${held})`).join(', ');
    errors.push(`A tile appears more than four times: ${listed}.`);
  }
  return errors;
}

const plainCode = (code: TileCode): TileCode => (isRedCode(code) ? kindCode(codeKind(code)) : code);

function isMeld({ type, tiles, calledIndex }: ScoreMeld): boolean {
  const isCalled = typeof calledIndex === 'number' && Number.isInteger(calledIndex);
  if (type !== 'ankan' && !(isCalled && calledIndex >= 0 && calledIndex < tiles.length)) {
    return false;
  }
  if (!tiles.every(isTileCode)) return false;
  const [first = 0, ...others] = tiles.map(codeKind).toSorted((one, other) => one - other);
  if (type === 'run') {
    const isInSuit = !isHonour(first) && kindNumber(first) <= 7;
    return isInSuit && others.length === 2 && others.every((kind, at) => kind === first + at + 1);
  }
  return others.length === (type === 'triplet' ? 2 : 3) && others.every((kind) => kind === first);
}
