import { expect, test } from 'vitest';

import { FREE_MOOD, MOODS } from '../tables/music-moods';
import { lostWhenKept } from './kept-songs';

test.each([...MOODS, FREE_MOOD])('songs of $name come back note for note', (mood) => {
  const lost = ['abc123', '7'].flatMap((seed) =>
    (['random', 'form'] as const).flatMap((macro) => lostWhenKept(mood, seed, macro)),
  );
  expect(lost).toEqual([]);
});
