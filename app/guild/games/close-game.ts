import { activities, servantRoomPrefix } from './activities';
import { closeChess } from './chess/chess-play';
import { closeMahjong } from './mahjong/mahjong-play';

/** Ends a room's game and whatever works on it. */
export function closeGame(room: string): void {
  closeMahjong(room);
  closeChess(room);
}

/** Ends the games that a servant plays alone with the user. A table of several goes on. */
export function leaveGames(servantId: string): void {
  for (const [room, game] of Object.entries(activities.get())) {
    const isOpponent = game?.kind === 'chess' && game.opponent === servantId;
    if (isOpponent || room === servantRoomPrefix + servantId) closeGame(room);
  }
}
