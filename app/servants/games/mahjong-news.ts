import type {
  ActionChoices,
  HandResult,
  MahjongGame,
  MahjongHand,
  Seat,
} from '~/guild/games/game-records';
import { actionChoices } from '~/guild/games/mahjong/action-choices';
import { allSeats, roundName, seatAt } from '~/guild/games/mahjong/seats';
import { tileName } from '~/guild/games/mahjong/tiles';

const calls = { pon: '퐁', daiminkan: '깡', shouminkan: '가깡', ankan: '깡', chi: '치' } as const;

/**
 * What those who only listen have to know once the table has changed: what was done, then what the user may do. Who
 * comes back to a table, and so knows none `before`, hears nothing.
 */
export function mahjongNews(before: MahjongGame | null, game: MahjongGame): string {
  const { hand } = game;
  const isBegun = hand?.seats.some(({ discards }) => discards.length > 0);
  if (!hand || (!before && isBegun)) return '';
  const isDealt = before?.hands !== game.hands || before.startedAt !== game.startedAt;
  const old = isDealt ? null : before.hand;
  const news = isDealt ? [roundName(game)] : [];
  for (const seat of allSeats) {
    const name = nameAt(game, seat);
    const { discards, melds } = seatAt(hand, seat);
    const known = old && seatAt(old, seat);
    for (const { tile, riichi } of discards.slice(known?.discards.length)) {
      news.push(`${name} ${tileName(tile)}${riichi ? ', 리치' : ''}`);
    }
    if (seat === 0 || !known) continue;
    // A triplet that becomes four of a kind stays in its place.
    const called = melds.filter(({ type }, index) => type !== known.melds[index]?.type);
    for (const { type } of called) news.push(`${name} ${calls[type]}`);
  }
  if (!old || !isSameMoment(old, hand)) {
    if (game.last) news.push(resultTitle(game, game.last));
    else news.push(...ownNews(hand, actionChoices(game, 0)));
  }
  return news.join('. ');
}

const isSameMoment = (one: MahjongHand, other: MahjongHand): boolean =>
  one.phase === other.phase &&
  one.turn === other.turn &&
  one.drawn === other.drawn &&
  one.discard?.tile === other.discard?.tile;

/** Whether it is the user's turn, and what they may do beside discarding a tile. */
function ownNews({ turn, phase, drawn }: MahjongHand, may: ActionChoices): readonly string[] {
  const options = [
    may.tsumo && '쯔모',
    may.riichi.length > 0 && '리치',
    may.ron && '론',
    may.pon && '퐁',
    (may.daiminkan || may.ankan.length > 0 || may.shouminkan.length > 0) && '깡',
    may.chi.length > 0 && '치',
  ].filter((option) => option !== false);
  const news: string[] = [];
  if (phase === 'discard' && turn === 0) {
    const drew = drawn === null ? '버릴 패를 골라요' : `${withObject(tileName(drawn))} 뽑았어요`;
    news.push(`내 차례, ${drew}`);
  }
  if (options.length > 0) news.push(`${options.join(', ')}할 수 있어요`);
  return news;
}

const nameAt = ({ players }: MahjongGame, seat: Seat | null): string =>
  players[seat ?? -1]?.name ?? '';

/** "서" is the only tile whose name ends in a vowel. */
const withObject = (tile: string): string => `${tile}${tile === '서' ? '를' : '을'}`;

/** How a hand ended, in a few words. */
export function resultTitle(game: MahjongGame, { kind, winner, from }: HandResult): string {
  if (kind === 'draw') return '유국';
  const name = nameAt(game, winner);
  return kind === 'tsumo' ? `${name} 쯔모` : `${name} 론 · ${nameAt(game, from)}에게서`;
}
