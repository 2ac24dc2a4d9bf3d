import { expect, test } from 'vitest';

import { musicMoods, openMood } from '../tables/music-moods';
import { lostWhenKept } from './kept-songs';

test.each([...musicMoods, openMood])('songs of $name come back note for note', (mood) => {
  const lost = ['abc123', '7'].flatMap((seed) =>
    (['random', 'form'] as const).flatMap((macro) => lostWhenKept(mood, seed, macro)),
  );
  expect(lost).toEqual([]);
});
