import { expect, test } from 'vitest';

import { parseQuests } from '~/grammar/quest-lines';

import { linesBefore } from './same-lines';

const lines = (text: string) => parseQuests(text.replace(/^ */gm, '$&- [ ] '));

test.each([
  ['물\n빵', '새것\n물\n빵', [null, 0, 1]],
  ['물\n빵\n물', '빵\n물', [1, 2]],
  ['장보기\n 물\n 빵\n소풍\n 물', '장보기\n 빵\n소풍\n 물', [0, 2, 3, 4]],
  ['물\n빵', '빵 %1-2 !높음\n물', [1, 0]],
  ['물\n빵', '물\n떡', [0, null]],
  ['물\n빵', '새것\n물 주기\n빵', [null, 0, 1]],
  ['물 한 병\n빵', '빵\n물 두 병', [1, null]],
  ['물 %1-2\n물 %1-3', '물 %1-4\n물 %1-5', [0, 1]],
  ['', '물', []],
])('%j, then %j', (before, after, expected) => {
  const known = before === '' ? [] : lines(before);
  const found = linesBefore(lines(after), known);
  expect(found.map((line) => (line ? known.indexOf(line) : null))).toEqual(expected);
});
