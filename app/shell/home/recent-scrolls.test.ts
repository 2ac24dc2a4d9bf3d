import { expect, test } from 'vitest';

import { recentScrolls } from './recent-scrolls';

const today = 'Archive/Journal/2026/11/2026-11-04.md';
const yesterday = 'Archive/Journal/2026/11/2026-11-03.md';
const files = [today, yesterday, '.vesk/a.md', '가.md', '나.md', '다.md', '라.md', '그림.png'];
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

test('scrolls whose times are not known yet wait', () => {
  const known = new Map([['나.md', 1]]);
  expect(recentScrolls({ files, opened: [], times: known, today }, 6)).toEqual(['나.md']);
});
