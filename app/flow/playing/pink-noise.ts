import { clamp } from '~/base/numbers';

import type { RandomSource } from '../harmony/weighted-choice';

/** Numbers from -1 to 1 that wander: some of what they are made of changes often, some rarely. */
export function pinkSource(random: RandomSource, rows = 6): () => number {
  const values = Array.from({ length: rows }, () => random() * 2 - 1);
  let count = 0;
  return () => {
    count = (count + 1) >>> 0;
    const trailingZeros = 31 - Math.clz32(count & -count);
    values[Math.min(rows - 1, trailingZeros)] = random() * 2 - 1;
    return clamp((values.reduce((sum, value) => sum + value, 0) / rows) * 1.8, -1, 1);
  };
}
