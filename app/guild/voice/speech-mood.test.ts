import { expect, test } from 'vitest';

import type { Mood } from '../heart/moods';
import { detectMood } from './speech-mood';

test.each<[text: string, named: Mood | undefined, history: readonly Mood[], shown: string]>([
  ['응.', 'happy', [], 'happy 0.45'],
  ['응.', 'happy', ['happy'], 'neutral 0'],
  ['좋은 날.', 'happy', ['happy'], 'happy 0.525'],
  ['좋은 날.', 'happy', ['sad', 'happy'], 'happy 0.75'],
  ['헉!!', undefined, [], 'surprised 0.45'],
  ['다행이야, 미안.', undefined, [], 'happy 0.3'],
  ['대박! 최고! 우와! 드디어!', 'excited', [], 'excited 1'],
  ['응.', 'neutral', [], 'neutral 0'],
  [`${'가'.repeat(400)}축하해`, undefined, [], 'neutral 0'],
])('%j, named %s after %j, shows %s', (text, named, history, shown) => {
  const { mood, strength } = detectMood(text, named, history);
  expect(`${mood} ${Number(strength.toFixed(3))}`).toBe(shown);
});
