import type { ChessColour, ChessGame } from '../game-records';

export const colourWord: Readonly<Record<ChessColour, string>> = { w: '백', b: '흑' };

export const otherColour = (colour: ChessColour): ChessColour => (colour === 'w' ? 'b' : 'w');

/** Who is to move. Every game begins with the usual position, so the number of moves tells it. */
export const turnOf = ({ moves }: Pick<ChessGame, 'moves'>): ChessColour =>
  moves.length % 2 === 0 ? 'w' : 'b';

export const servantSide = ({ user }: Pick<ChessGame, 'user'>): ChessColour => otherColour(user);

/** An engine's score, which is White's, as one side sees it. */
export const scoreFor = (colour: ChessColour, score: number): number =>
  colour === 'w' ? score : -score;

/** What the engine said last, or null when it has seen no position of the game. */
export const latestScore = ({ moves }: Pick<ChessGame, 'moves'>): number | null =>
  moves.findLast((move) => move.eval !== null)?.eval ?? null;
