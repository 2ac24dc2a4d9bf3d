import { expect, test } from 'vitest';

import { hour, minute } from '~/base/durations';

import {
  dropLater,
  dueLater,
  expireLater,
  getLater,
  heardSince,
  mergeDueLater,
  readLater,
  scheduleLater,
} from './later-thoughts';
import type { Thought } from './thoughts';

const readMinutes = (minutes: unknown, id = 'a') =>
  readLater({ 까닭: ' 면접은\n어땠을까 ', 분: minutes }, 0, id);

test.each([
  [5, 10 * minute],
  [90, 90 * minute],
  [10_000, 72 * hour],
  [0, undefined],
  ['90', undefined],
])('put off for %j minutes, a thought is due after %j ms', (minutes, due) => {
  expect(readMinutes(minutes)?.due).toBe(due);
});

test.each([
  [10, 1, true],
  [10, 72, false],
  [71 * 60, 71.5, true],
  [71 * 60, 72, false],
  [72 * 60, 72.5, true],
  [72 * 60, 73, false],
])('one that was put off for %d minutes is there after %d hours: %s', (minutes, hours, isDue) => {
  const item = readMinutes(minutes);
  expect(dueLater(item ? [item] : [], hours * hour)).toHaveLength(isDue ? 1 : 0);
});

test('a servant puts off twelve things, each once, until they are settled or too old', () => {
  const servant = crypto.randomUUID();
  for (let index = 0; index < 13; index++) {
    scheduleLater(servant, readLater({ 까닭: `${index}`, 분: 10 }, index, `${index}`));
  }
  scheduleLater(servant, readLater({ 까닭: '다시', 분: 10 }, 20, '5'));
  scheduleLater(servant, null);
  const reasons = () => getLater(servant).map(({ reason }) => reason);
  expect(reasons()).toEqual(['1', '2', '3', '4', '6', '7', '8', '9', '10', '11', '12', '다시']);
  dropLater(servant, '5');
  expireLater(servant, 72 * hour + 11);
  expect(reasons()).toEqual(['12']);
});

test('what is due joins the thoughts, and what is settled leaves them', () => {
  const item = readMinutes(10);
  if (!item) throw new Error();
  const other: Thought = { id: 'x', text: '바다', source: 'musing', quick: false, at: 0 };
  const settled: Thought = { ...other, id: 'y', origin: 'later' };
  const pool = mergeDueLater([other, settled], [item], hour);
  expect(pool).toMatchObject([other, { id: 'a', text: '면접은 어땠을까', source: 'later' }]);
  expect(mergeDueLater(pool, [item], hour)).toEqual(pool);
  const lines = [
    { text: '붙었어! ', at: 2 },
    { text: '면접 가', at: 0 },
    { text: '끝났다', at: 1 },
  ];
  expect(heardSince(item, lines)).toEqual(['끝났다', '붙었어!']);
});
