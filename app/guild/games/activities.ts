import { fieldsOf, isRecord, numberOr } from '~/base/fields';
import { createStore } from '~/base/store';

import type { ChessGame, ChessMove, ChessResult, MahjongGame, RoomGame } from './game-records';
import { clampStrength, strengthBounds } from './strength';

export const servantRoomPrefix = 'servant:';
export const channelRoomPrefix = 'local:';

const restsAfter = 600_000;

/** By the room's key, in the order in which the rooms began to play. */
type RoomGames = Readonly<Partial<Record<string, RoomGame>>>;

/** The board games of all rooms, one each: chess or mahjong. */
export const activities = createStore<RoomGames>(
  {},
  {
    key: 'vesk-activities-v1',
    restore: readActivities,
  },
);

export function putGame(room: string, game: RoomGame): void {
  activities.set((games) => ({ ...games, [room]: game }));
}

export function dropGame(room: string): void {
  activities.set(({ [room]: _closed, ...others }) => others);
}

export const useRoomGame = (room: string): RoomGame | null =>
  activities.use((games) => games[room] ?? null);

export const gameFinished = (game: RoomGame): boolean =>
  game.kind === 'chess' ? game.result !== null : game.over;

/** Whether the game is being played: not ended, and touched within the last ten minutes. */
export const gameLive = (game: RoomGame | null | undefined, now = Date.now()): boolean =>
  !!game && !gameFinished(game) && now - game.at < restsAfter;

export const anyGameLive = (now = Date.now()): boolean =>
  Object.values(activities.get()).some((game) => gameLive(game, now));

/** The first game that is being played, and the servants who play it. */
export function liveGameInfo(
  now: number,
): { readonly name: string; readonly with: readonly string[] } | null {
  const game = Object.values(activities.get()).find((one) => gameLive(one, now));
  if (!game) return null;
  return game.kind === 'chess'
    ? { name: '체스', with: [game.opponent] }
    : {
        name: '마작',
        with: game.players.filter(({ kind }) => kind === 'servant').map(({ id }) => id),
      };
}

export function readActivities(saved: unknown): RoomGames {
  return Object.fromEntries(
    Object.entries(fieldsOf(saved)).flatMap(([room, entry]) => {
      const game = isMahjong(entry) ? entry : readChessGame(entry);
      return game ? [[room, game]] : [];
    }),
  );
}

/** A mahjong game is taken as it was saved. A hand that can't be shown is the stage's to catch. */
function isMahjong(saved: unknown): saved is MahjongGame {
  const { kind, players, round } = fieldsOf(saved);
  return (
    kind === 'mahjong' &&
    Array.isArray(players) &&
    players.length === 4 &&
    typeof fieldsOf(round).kyoku === 'number'
  );
}

function readChessGame(saved: unknown): ChessGame | null {
  const { kind, opponent, opponentName, user, moves, opening, ...fields } = fieldsOf(saved);
  if (kind !== 'chess' || typeof opponent !== 'string' || !Array.isArray(moves)) return null;
  if (user !== 'w' && user !== 'b') return null;
  const { eco, name } = fieldsOf(opening);
  const strength = numberOr(fields.strength, strengthBounds.start);
  return {
    kind,
    opponent,
    opponentName: typeof opponentName === 'string' ? opponentName : '상대',
    user,
    strength: clampStrength(strength),
    ...(fields.rated === true && { rated: true }),
    moves: moves.flatMap(readMove),
    startedAt: numberOr(fields.startedAt, Date.now()),
    at: numberOr(fields.at, Date.now()),
    result: readResult(fields.result),
    undos: numberOr(fields.undos, 0),
    opening: typeof eco === 'string' && typeof name === 'string' ? { eco, name } : null,
  };
}

function readMove(saved: unknown): readonly ChessMove[] {
  const { san, uci, by, eval: score } = fieldsOf(saved);
  const holds = typeof san === 'string' && typeof uci === 'string';
  return holds && (by === 'user' || by === 'servant')
    ? [{ san, uci, by, eval: numberOr(score, null) }]
    : [];
}

function readResult(saved: unknown): ChessResult | null {
  if (!isRecord(saved) || typeof saved.how !== 'string') return null;
  const { winner, how } = saved;
  return { winner: winner === 'user' || winner === 'servant' ? winner : null, how };
}
