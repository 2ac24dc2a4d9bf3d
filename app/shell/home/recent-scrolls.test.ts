import { expect, test } from 'vitest';

import { recentScrolls, recentScrollsToCome } from './recent-scrolls';

const today = 'Archive/Journal/2026/11/2026-11-04.md';
const yesterday = 'Archive/Journal/2026/11/2026-11-03.md';
const poem = 'Archive/Servant/아리/Poem/밤비.md';
const files = [
  today,
  yesterday,
  '.vesk/a.md',
  '가.md',
  '나.md',
  '다.md',
  '라.md',
  '그림.png',
  poem,
];
const times = new Map(files.map((path, index) => [path, index]));

test('what was opened comes first, then what was changed last', () => {
  const opened = [today, '지운 글.md', yesterday, '가.md'];
  expect(recentScrolls({ files, opened, times, today }, 4)).toEqual([
    yesterday,
    '가.md',
    '라.md',
    '다.md',
  ]);
  expect(recentScrolls({ files, opened, times, today }, 1)).toEqual([yesterday]);
});

test('until all times are known, the newest are only counted', () => {
  const written = { files, opened: ['가.md'], times: new Map([['나.md', 1]]), today };
  expect(recentScrollsToCome(written, 6)).toEqual({ recent: ['가.md'], toCome: 3 });
  expect(recentScrollsToCome(written, 2)).toEqual({ recent: ['가.md'], toCome: 1 });
  expect(recentScrolls(written, 6)).toEqual(['가.md', '나.md']);
});
