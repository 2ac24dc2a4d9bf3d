import { modulo } from '../harmony/pitch-sets';
import { memberAt } from '../harmony/weighted-choice';
import type { StyleId } from '../tables/music-styles';
import type { Range } from '../tables/weights';
import { stepsOf } from './step-masks';

/** How strong each sixteenth of a bar is. */
const stepStrengths = [5, 1, 2, 1, 3, 1, 2, 1, 4, 1, 2, 1, 3, 1, 2, 1];

/** How far a rhythm leans against the beat: each onset counts by the stronger step that stays silent behind it. */
export function syncopation(mask: number, len = 16): number {
  const weightOf = (step: number) => memberAt(stepStrengths, Math.floor((step * 16) / len) % 16);
  const steps = stepsOf(mask, len);
  return steps.reduce((sum, step, place) => {
    const next = memberAt(steps, (place + 1) % steps.length);
    const silent = Array.from({ length: modulo(next - step - 1, len) }, (_, after) =>
      weightOf((step + 1 + after) % len),
    );
    return sum + Math.max(0, ...silent.map((weight) => weight - weightOf(step)));
  }, 0);
}

const usualSyncopation: Readonly<Record<StyleId, Range>> = {
  dream: [1, 5],
  jazz: [3, 7],
  kaiwai: [1, 6],
  city: [2, 7],
  bossa: [2, 8],
  none: [4, 9],
};

/** How far a score lies outside what suits the style. */
export function missedSyncopation(score: number, style: StyleId): number {
  const [low, high] = usualSyncopation[style];
  return Math.max(0, low - score, score - high);
}
