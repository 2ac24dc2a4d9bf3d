import { minute } from '~/base/durations';

/**
 * From 0 to 1, how present moments of the past still are. One alone gives 0.99 at once, 0.5 after twenty
 * minutes and next to nothing after a night; several add up.
 */
export function activation(times: readonly number[], now: number): number {
  let sum = 0;
  for (const time of times) {
    if (time <= now) sum += Math.max(0.5, (now - time) / minute) ** -0.5;
  }
  return sum === 0 ? 0 : 1 / (1 + Math.exp(-(Math.log(sum) + 1.5) / 0.35));
}

export const isForgotten = (times: readonly number[], now: number): boolean =>
  activation(times, now) < 0.01;
