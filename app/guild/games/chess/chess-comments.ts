import { channelById, channelMembers } from '../../groups/channels';
import { activities, channelRoomPrefix } from '../activities';
import { commentGate, postGameComment } from '../game-comments';
import type { ChessGame } from '../game-records';
import type { ChessEvent } from './chess-judge';
import { chessEventLine, chessSituationBlock } from './chess-text';

/** How often a servant speaks of what happens. What isn't here it always does, even while it is heard. */
const chances = new Map<ChessEvent, number>([
  ['user-blunder', 1],
  ['user-mistake', 0.6],
  ['user-best', 0.35],
  ['servant-check', 0.4],
  ['servant-capture', 0.35],
  ['quiet', 0.08],
]);

const shortestGap = 15_000;

/** Has a servant speak of what happened in a room's game, unless it comes to nothing. `game` is as it was then. */
export function commentOnChess(room: string, event: ChessEvent, game: ChessGame): void {
  const chance = chances.get(event);
  const forced = chance === undefined;
  if (!forced && Math.random() > chance) return;
  if (!commentGate(room, forced, shortestGap)) return;
  const speaker = event === 'start' ? game.opponent : speakerIn(room, game.opponent);
  const situation = () =>
    `${chessSituationBlock(gameNow(room, game), speaker)}\n${chessEventLine(event, game, speaker)}`;
  void postGameComment(room, speaker, situation, forced);
}

/** In a group room, whoever watches sometimes speaks instead of the opponent. */
function speakerIn(room: string, opponent: string): string {
  const channel = room.startsWith(channelRoomPrefix)
    ? channelById(room.slice(channelRoomPrefix.length))
    : undefined;
  const watchers = channel ? channelMembers(channel).filter(({ id }) => id !== opponent) : [];
  const watcher = watchers[Math.floor(Math.random() * watchers.length)];
  return watcher && Math.random() < 0.35 ? watcher.id : opponent;
}

/** The game as it stands by now. Fails when it was closed or taken back meanwhile, unless it had ended. */
function gameNow(room: string, game: ChessGame): ChessGame {
  const now = activities.get()[room];
  if (now?.kind === 'chess' && now.startedAt === game.startedAt && now.undos === game.undos) {
    return now;
  }
  if (game.result) return game;
  throw new Error('이 판은 더 이어지지 않아요.');
}
