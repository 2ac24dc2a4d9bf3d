import { expect, test } from 'vitest';

import { linesOf } from '~/notes/calendar/test-lines';

import { phoneWidgetData } from './widget-data';

const now = new Date(2025, 9, 28, 12);

test('widgets get the coming days, with what is late first', () => {
  const { days, marks } = phoneWidgetData(
    linesOf(`- 회의 %10-28 9:00
- [ ] 늦은 일 %10-20
- [x] 한 일 %10-20
- 여행 %10-27~10-29 9:00
- [ ] 유나의 일 @유나 %10-29 23:30
- [x] 운동 %매주 화 7:00`),
    now,
  );
  expect(Object.keys(days)).toHaveLength(14);
  const item = { e: null, q: 0, d: 0, p: '일정.md' };
  expect(days['2025-10-28']).toMatchObject([
    { ...item, t: '늦은 일', s: null, q: 1, l: 1, o: '10-20', w: '- [ ] 늦은 일 %10-20' },
    { ...item, t: '… 여행', s: null },
    { ...item, t: '운동', s: '07:00', e: '08:00', q: 1, d: 1, r: 1 },
    { ...item, t: '회의', s: '09:00', e: '10:00' },
  ]);
  expect(days['2025-10-29']?.map(({ t, e }) => [t, e])).toEqual([
    ['… 여행', null],
    ['유나의 일', '23:59'],
  ]);
  expect(marks).toEqual({
    '2025-10-20': 2,
    '2025-10-27': 1,
    '2025-10-28': 1,
    '2025-10-29': 3,
  });
});

test('too much for two weeks is shortened to one', () => {
  const long = '가'.repeat(6_000);
  const lines = Array.from({ length: 20 }, (_line, i) => `- ${i} ${long} %10-${28 + (i % 3)}`);
  const { days } = phoneWidgetData(linesOf(lines.join('\n')), now);
  expect(Object.values(days).map((items) => items.length)).toEqual([6, 6, 6, 0, 0, 0, 0]);
  expect(days['2025-10-28']?.[0]?.t).toHaveLength(80);
});
