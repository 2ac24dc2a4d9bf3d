import { expect, test } from 'vitest';

import type { Want } from '~/guild/heart/want-steps';

import { groupSimilarWants } from './similar-wants';

test('like wishes are one, by the newest words', () => {
  const texts = [
    '바다 소리를 듣고 싶다',
    '시를 쓰고 싶다',
    '밤바다 소리를 듣고 싶다',
    '바다 소리를 꼭 듣고 싶다',
  ];
  const wants = texts.map((text, at): Want => ({
    id: text,
    text,
    at,
    drive: 'fun',
    alone: true,
    status: 'open',
  }));
  const groups = groupSimilarWants(wants).map(({ want, times }) => [want.text, times]);
  expect(groups).toEqual([
    ['바다 소리를 꼭 듣고 싶다', 3],
    ['시를 쓰고 싶다', 1],
  ]);
});
