import { clamp } from '~/base/numbers';

import type { ChessGame, ChessSide } from '../game-records';
import { clampStrength, type GameSkill } from '../strength';
import { scoreFor } from './chess-sides';

/** What a position is worth in which White has mated. A mate in n is worth n less. */
export const mateScore = 10_000;

export type MoveGrade = 'blunder' | 'mistake' | 'inaccuracy' | 'ok';

const gradeFrom = [
  ['blunder', 250],
  ['mistake', 120],
  ['inaccuracy', 60],
] as const;

/** By what a move lost, in centipawns. */
const gradeMove = (loss: number): MoveGrade =>
  gradeFrom.find(([, least]) => loss >= least)?.[0] ?? 'ok';

/** Where a game is won anyway, moves make no difference. */
const clampScore = (score: number): number => clamp(score, -1_500, 1_500);

/** White's advantage of the first move. */
const firstScore = 25;

/** How good the user's move at this place was; null unless the engine has seen it and the one before. */
export function gradeUserMove(
  { moves, user }: Pick<ChessGame, 'moves' | 'user'>,
  index: number,
): MoveGrade | null {
  const before = index === 0 ? firstScore : (moves[index - 1]?.eval ?? null);
  const after = moves[index]?.eval ?? null;
  if (before === null || after === null) return null;
  return gradeMove(scoreFor(user, clampScore(before) - clampScore(after)));
}

const easings = [
  [-600, -4],
  [-300, -2],
] as const;
const tightenings = [
  [600, 3],
  [300, 1.5],
] as const;

/** How strong a servant plays in a position that is worth so much to the user: it eases off when far ahead. */
export function adjustedStrength(strength: number, userScore: number): number {
  const change =
    easings.find(([most]) => userScore <= most)?.[1] ??
    tightenings.find(([least]) => userScore >= least)?.[1] ??
    0;
  return clampStrength(strength + change);
}

/** How often a weak servant plays whatever comes to its mind. */
export const randomMoveChance = (strength: number): number =>
  Math.max(0, (3 - clampStrength(strength)) / 6);

/** What a finished game makes of the strength that the next one begins with. The first games count for more. */
export function ratedStrength({ strength, games }: GameSkill, winner: ChessSide | null): number {
  const change = winner === 'user' ? 1.5 : winner === 'servant' ? -1 : 0.3;
  const weight = games < 3 ? 2 : games < 10 ? 1.4 : 1;
  return Math.round(clampStrength(strength + change * weight) * 10) / 10;
}

/** A moment that servants may speak about. */
export type ChessEvent =
  | 'start'
  | 'end'
  | 'undo'
  | 'user-blunder'
  | 'user-mistake'
  | 'user-best'
  | 'servant-check'
  | 'servant-capture'
  | 'quiet';

/** What was most remarkable about the user's move and the servant's answer to it. */
export function eventOfTurn(
  grade: MoveGrade | null,
  foundBest: boolean,
  answer: string,
  ended: boolean,
): ChessEvent {
  if (ended) return 'end';
  if (grade === 'blunder') return 'user-blunder';
  if (grade === 'mistake') return 'user-mistake';
  if (answer.includes('+')) return 'servant-check';
  if (foundBest) return 'user-best';
  return answer.includes('x') ? 'servant-capture' : 'quiet';
}
