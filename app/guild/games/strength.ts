import { fieldsOf, numberOr } from '~/base/fields';
import { clamp } from '~/base/numbers';
import { createStore } from '~/base/store';

/** How well servants play, from helpless to as well as they can. */
export const strengthBounds = { least: 0, most: 20, start: 5 } as const;

export const clampStrength = (strength: number): number =>
  clamp(strength, strengthBounds.least, strengthBounds.most);

/** What the user's games have shown: how strong the next opponent is, and how many were counted. */
export interface GameSkill {
  readonly strength: number;
  readonly games: number;
}

const firstSkill: GameSkill = { strength: strengthBounds.start, games: 0 };

function readSkill(saved: unknown): GameSkill {
  const fields = fieldsOf(saved);
  const strength = numberOr(fields.strength, null);
  const games = numberOr(fields.games, null);
  return strength === null || games === null
    ? firstSkill
    : { strength: clampStrength(strength), games };
}

export const chessSkill = createStore(firstSkill, {
  key: 'vesk-chess-skill-v1',
  restore: readSkill,
});

export const mahjongSkill = createStore(firstSkill, {
  key: 'vesk-mahjong-skill-v1',
  restore: readSkill,
});

const levels = [
  [3, '입문'],
  [6, '초보'],
  [10, '중급'],
  [14, '상급'],
  [18, '고수'],
] as const;

/** The word for a strength, of both games. */
export const chessLevelName = (strength: number): string =>
  levels.find(([below]) => clampStrength(strength) < below)?.[1] ?? '최강';
