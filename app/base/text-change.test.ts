import { expect, test } from 'vitest';

import { mulberry32 } from './seeded-draws';
import { changedText, smallestChange, textChanges } from './text-change';

test('pieces that lie apart are changes of their own', () => {
  expect(textChanges('하나\n둘\n셋\n넷', '하나 반\n둘\n넷\n다섯')).toEqual([
    { from: 2, to: 2, insert: ' 반' },
    { from: 4, to: 6, insert: '' },
    { from: 8, to: 8, insert: '\n다섯' },
  ]);
});

test('words that lie apart in one line are, too', () => {
  expect(textChanges('끝\n- [ ] 우유 두', '끝\n- [x] 우유 두 개')).toEqual([
    { from: 5, to: 6, insert: 'x' },
    { from: 12, to: 12, insert: ' 개' },
  ]);
});

test('a cursor between words that stay keeps its place, whatever changes in the lines around', () => {
  const changes = textChanges('하나 둘\n셋 넷 다섯\n', '하나 둘 반\n셋 넷 다섯 여섯\n');
  expect(changes).toEqual([
    { from: 4, to: 4, insert: ' 반' },
    { from: 11, to: 11, insert: ' 여섯' },
  ]);
});

test('a word that others only wrote around is no part of the change', () => {
  expect(textChanges('- 하나\n  둘\n', '- 하나\n  새 둘 셋\n')).toEqual([
    { from: 7, to: 7, insert: '새 ' },
    { from: 8, to: 8, insert: ' 셋' },
  ]);
  expect(textChanges('하나\n\n', '하나\n둘 셋\n')).toEqual([{ from: 3, to: 3, insert: '둘 셋' }]);
});

test('a new line comes in between two, although it begins like the next one', () => {
  expect(textChanges('우유\n- [ ] ', '우유\n- [ ] 달걀\n- [ ] ')).toEqual([
    { from: 2, to: 2, insert: '\n- [ ] 달걀' },
  ]);
});

test('any text becomes any other one', () => {
  const next = mulberry32(1);
  const draw = () =>
    Array.from({ length: Math.floor(next() * 7) }, () => 'ab\n '[Math.floor(next() * 4)]).join('');
  for (let round = 0; round < 5_000; round++) {
    const [before, after] = [draw(), draw()];
    expect(changedText(before, smallestChange(before, after))).toBe(after);
    const changes = textChanges(before, after).toReversed();
    expect(changes.reduce(changedText, before), JSON.stringify([before, after])).toBe(after);
  }
});
