import { Chess } from 'chess.js';

import { mulberry32 } from '~/base/seeded-draws';

import { evaluatePosition } from '../chess/chess-engine';
import { adjustedStrength, ratedStrength } from '../chess/chess-judge';
import { playMove } from '../chess/chess-replay';
import { otherColour, scoreFor } from '../chess/chess-sides';
import { loadOpenings } from '../chess/openings';
import { servantMove } from '../chess/servant-move';
import type { ChessColour, ChessSide } from '../game-records';
import { strengthBounds, type GameSkill } from '../strength';

/** A game that is longer counts as drawn. */
const mostMoves = 150;
const matchGames = 20;
const ratedGames = 40;

type StrengthOf = (turn: ChessColour, fen: string) => number | Promise<number>;

/** Who wins from there, each side as strong as `strengthOf` says before its move. */
async function playOut(
  opening: readonly string[],
  strengthOf: StrengthOf,
): Promise<ChessColour | null> {
  const board = new Chess();
  for (const move of opening) playMove(board, move);
  while (!board.isGameOver() && board.moveNumber() <= mostMoves) {
    const move = await servantMove(board, await strengthOf(board.turn(), board.fen()));
    if (move !== null) playMove(board, move);
  }
  return board.isCheckmate() ? otherColour(board.turn()) : null;
}

/** The points that one strength takes from another. Each opening is played with both colours. */
export async function playMatch(own: number, other: number): Promise<string> {
  const random = mulberry32(own);
  const { lines } = await loadOpenings();
  let opening: readonly string[] = [];
  let points = 0;
  for (let game = 0; game < matchGames; game++) {
    const colour = game % 2 === 0 ? 'w' : 'b';
    if (colour === 'w') opening = lines[Math.floor(random() * lines.length)]?.uci ?? [];
    const winner = await playOut(opening, (turn) => (turn === colour ? own : other));
    points += winner === null ? 0.5 : Number(winner === colour);
  }
  return `${points} of ${matchGames} points`;
}

/** A user who always plays equally well meets a servant that is as strong as these games make it. */
export async function playRated(user: number): Promise<string> {
  let skill: GameSkill = { strength: strengthBounds.start, games: 0 };
  const played: { readonly winner: ChessSide | null; readonly strength: number }[] = [];
  while (skill.games < ratedGames) {
    const colour = skill.games % 2 === 0 ? 'w' : 'b';
    const { strength: before } = skill;
    const won = await playOut([], async (turn, fen) => {
      if (turn === colour) return user;
      const { score } = await evaluatePosition(fen);
      return adjustedStrength(before, scoreFor(colour, score));
    });
    const winner = won && (won === colour ? 'user' : 'servant');
    const strength = ratedStrength(skill, winner);
    played.push({ winner, strength });
    skill = { strength, games: skill.games + 1 };
  }
  const settled = played.slice(ratedGames / 2).map(({ strength }) => strength);
  const range = `${Math.min(...settled)} to ${Math.max(...settled)}`;
  const count = (side: ChessSide | null) => played.filter(({ winner }) => winner === side).length;
  return `at ${range}; of ${ratedGames} the user won ${count('user')}, drew ${count(null)}`;
}

/** Frames that the page can't draw while the engine looks at positions. */
export async function framesWhileThinking(): Promise<string> {
  const { lines } = await loadOpenings();
  const think = (epd = '') => evaluatePosition(`${epd} 0 1`);
  const positions = lines.slice(-20);
  await think(positions[0]?.epd); // so that the engine is there
  const frames: number[] = [];
  let isOver = false;
  const note = (now: number) => {
    frames.push(now);
    if (!isOver) requestAnimationFrame(note);
  };
  requestAnimationFrame(note);
  for (const { epd } of positions) await think(epd);
  isOver = true;
  const lost = frames.reduce((sum, now, at) => {
    const passed = (now - (frames[at - 1] ?? now)) / (1000 / 60);
    return sum + Math.max(0, Math.round(passed) - 1);
  }, 0);
  return `${lost} of ${frames.length + lost} frames lost`;
}
