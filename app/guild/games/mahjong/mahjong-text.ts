import type { HandResult, MahjongEvent, MahjongGame, MahjongPlayer, Seat } from '../game-records';
import { allSeats, dealerSeat, rankSeats, roundName, seatWind, windName } from './seats';
import { limitName, yakuName } from './yaku-names';

/** What servants are told about a game of mahjong: in the second person, for the one who reads it. */

const seatOf = ({ players }: MahjongGame, servantId: string): Seat | null =>
  allSeats.find((seat) => {
    const player = players[seat];
    return player?.kind === 'servant' && player.id === servantId;
  }) ?? null;

const playerAt = ({ players }: MahjongGame, seat: Seat): MahjongPlayer => {
  const player = players[seat];
  if (!player) throw new Error(`Nobody plays at ${seat}.`);
  return player;
};

/** What the reader, who sits at `own`, calls a seat. */
function whoAt(game: MahjongGame, own: Seat | null, seat: Seat): string {
  const { kind, name } = playerAt(game, seat);
  if (seat === own) return '너';
  return kind === 'user' ? '사용자' : name;
}

function subjectAt(game: MahjongGame, own: Seat | null, seat: Seat): string {
  if (seat === own) return '네가';
  const { kind, name } = playerAt(game, seat);
  return kind === 'user' ? '사용자가' : `${name}이(가)`;
}

/** How the game stands, in lines, for a servant who plays or watches. */
export function describeMahjongGame(game: MahjongGame, servantId: string): string {
  const { round, hand, last, over } = game;
  const own = seatOf(game, servantId);
  const who = (seat: Seat) => whoAt(game, own, seat);
  const lines = [opening(game, own)];

  if (!over) {
    lines.push(`지금 ${roundName(game)}${round.honba > 0 ? ` ${round.honba}본장` : ''}.`);
  }
  const scores = rankSeats(game).map(
    (seat, rank) => `${rank + 1}등 ${who(seat)} ${playerAt(game, seat).score.toLocaleString()}`,
  );
  lines.push(`점수: ${scores.join(' · ')}.`);

  if (hand && hand.phase !== 'end') {
    const riichi = allSeats.filter((seat) => (hand.seats[seat]?.riichi ?? 0) > 0);
    if (riichi.length > 0) lines.push(`리치한 사람: ${riichi.map(who).join(' · ')}.`);
    lines.push(`패산에 ${hand.wall.length}장 남았다.`);
  }
  if (last) lines.push(`방금 끝난 국: ${mahjongResultLine(game, last, own)}.`);
  if (over) lines.push(`판이 끝났다 — ${who(rankSeats(game)[0] ?? 0)}이(가) 1등.`);
  return lines.join('\n');
}

function opening(game: MahjongGame, own: Seat | null): string {
  if (own === null) return '사용자가 리치마작(동풍전)을 치고 있고, 너는 옆에서 구경한다.';
  const others = game.players.filter(({ kind }, seat) => kind !== 'user' && seat !== own);
  const names = others.map(({ name }) => name).join(' · ');
  const company = names ? `사용자, ${names}` : '사용자';
  const dealer = own === dealerSeat(game) ? '(친)' : '';
  const wind = windName(seatWind(game, own));
  return `너는 지금 ${company}와(과) 리치마작(동풍전)을 치고 있다. 너는 ${wind}가${dealer}.`;
}

export const mahjongSituation = (game: MahjongGame, servantId: string): string =>
  `[지금 있는 곳]\n${describeMahjongGame(game, servantId)}`;

/** How a hand ended, as the reader at `own` sees it, or somebody who watches. */
export function mahjongResultLine(game: MahjongGame, result: HandResult, own: Seat | null): string {
  const who = (seat: Seat) => whoAt(game, own, seat);
  const { winner, from, yaku, dora, aka, ura, han, fu, points, tenpai } = result;
  if (winner === null) {
    const waiting = allSeats.filter((seat) => tenpai[seat]).map(who);
    return `유국 — ${waiting.length > 0 ? `텐파이: ${waiting.join(' · ')}` : '모두 노텐'}`;
  }
  const allDora = dora + aka + ura;
  const words = yaku.map(({ name }) => yakuName(name));
  if (allDora > 0) words.push(`도라 ${allDora}`);
  const way = from === null ? '쯔모' : `론(${who(from)}에게서)`;
  const value = limitName(result) ?? `${han}판 ${fu}부`;
  return `${who(winner)} ${way} · ${words.join(' · ')} — ${value}, ${points.toLocaleString()}점`;
}

/** What has just happened, for the servant at `own`. */
export function mahjongEventLine(game: MahjongGame, event: MahjongEvent, own: Seat | null): string {
  switch (event.kind) {
    case 'start':
      return '방금: 마작 한 판이 시작됐다.';
    case 'riichi':
      return `방금: ${subjectAt(game, own, event.seat)} 리치를 걸었다.`;
    case 'win':
      return `방금: ${winText(game, event.result, own)}`;
    case 'draw':
      return '방금: 아무도 못 나고 유국됐다.';
    case 'over':
      return '방금: 판이 끝났다.';
  }
}

function winText(game: MahjongGame, result: HandResult, own: Seat | null): string {
  const { winner, from, points } = result;
  const value = limitName(result) ?? `${points.toLocaleString()}점`;
  const subject = subjectAt(game, own, winner ?? 0);
  return from === null
    ? `${subject} 쯔모로 났다(${value}).`
    : `${subject} ${whoAt(game, own, from)}에게 론으로 났다(${value}).`;
}

/** The servant who speaks about an event: whom it concerns, else any at the table; null where none plays. */
export function reactingServant(
  { players }: MahjongGame,
  event: MahjongEvent,
  random: () => number,
): Seat | null {
  const servants = allSeats.filter((seat) => players[seat]?.kind === 'servant');
  const concerned =
    event.kind === 'riichi'
      ? [event.seat]
      : event.kind === 'win'
        ? [event.result.winner, event.result.from]
        : [];
  const first = concerned.find((seat) => seat !== null && servants.includes(seat));
  return first ?? servants[Math.floor(random() * servants.length)] ?? null;
}
