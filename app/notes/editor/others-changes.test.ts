import { Text } from '@codemirror/state';
import { expect, test } from 'vitest';

import { textChanges } from '~/base/text-change';

import { readChanges } from './others-changes';

test.each([
  ['no word of which they made half bold', '- 보라', '- **보**라 다솜', '- **보**라 다솜'],
  ['a word for which they put another one', '- 사과', '- 배', '- 배 사과'],
  ['lines', '가\n나\n다', '가\n다', '가\n나\n다'],
  [
    'no lines that they joined',
    '1. 가 나\n2. 다 라\n3. 마',
    '1. 가 나 다 라 마',
    '1. 가 나 다 라 마',
  ],
  [
    'a line below two that they joined',
    '1. 가 나\n2. 다 라\n3. 마 바',
    '1. 가 나 다 라',
    '1. 가 나 다 라\n3. 마 바',
  ],
  [
    'a line beside one that shares a word',
    '- 운동 하기\n- 밥',
    '- 밥\n- 청소 하기',
    '- 운동 하기\n- 밥\n- 청소 하기',
  ],
])('gives back %s that others took away', (_case, before, after, expected) => {
  const doc = Text.of(before.split('\n'));
  const { added, replaced } = readChanges(doc, textChanges(before, after));
  expect(added.apply(doc).toString()).toBe(expected);
  expect(replaced.apply(added.apply(doc)).toString()).toBe(after);
});
