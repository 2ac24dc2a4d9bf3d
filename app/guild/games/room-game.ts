import { activities, gameFinished, gameLive, servantRoomPrefix } from './activities';
import { chessSituation, chessSituationBlock } from './chess/chess-text';
import type { RoomGame } from './game-records';
import { describeMahjongGame, mahjongSituation } from './mahjong/mahjong-text';

/** A game whose record is damaged counts as none. */
function unlessDamaged(write: () => string): string | undefined {
  try {
    return write();
  } catch {
    return undefined;
  }
}

const describeGame = (game: RoomGame, servantId: string): string =>
  game.kind === 'chess' ? chessSituation(game, servantId) : describeMahjongGame(game, servantId);

/** How the game in a room stands, for one of the room's servants. One that ended counts until it is closed. */
export function roomGameText(room: string, servantId: string): string | undefined {
  const game = activities.get()[room];
  if (!game || !(gameLive(game) || gameFinished(game))) return undefined;
  return unlessDamaged(() => describeGame(game, servantId));
}

/** What a servant has to know of the game that it plays with the user in its own room, while they play. */
export function servantGameSituation(servantId: string): string | undefined {
  const game = activities.get()[servantRoomPrefix + servantId];
  if (!game || !gameLive(game)) return undefined;
  return unlessDamaged(() =>
    game.kind === 'chess'
      ? chessSituationBlock(game, servantId)
      : mahjongSituation(game, servantId),
  );
}
