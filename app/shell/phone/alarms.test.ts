import { expect, test } from 'vitest';

import { linesOf } from '~/notes/calendar/test-lines';

import { phoneAlarmItems } from './alarms';

const now = new Date(2025, 9, 28, 8, 59);
const alarmsOf = (text: string, at = now) =>
  phoneAlarmItems(
    linesOf(text).map((line, index) => Object.assign(line, { lastingKey: `${index}` })),
    at,
  );

test('the phone rings for what begins at a time in the coming week', () => {
  const text = `- 회의 %10-28 9:00-10:30
- [ ] 전화 %10-29 8:00
- 밤 기차 %10-30 22:00-2:00
- [x] 끝난 일 %10-29 9:00
- [ ] 유나의 일 @유나 %10-29 9:00
- 하루 내내 %10-29
- 여행 %10-29~10-31 9:00
- 운동 %매주 화 7:00
- 다음 주 %11-04 9:00`;
  expect(alarmsOf(text)).toEqual([
    {
      id: '일정.md:0@2025-10-28',
      at: new Date(2025, 9, 28, 9).getTime(),
      title: '회의',
      text: '09:00–10:30',
    },
    {
      id: '일정.md:1@2025-10-29',
      at: new Date(2025, 9, 29, 8).getTime(),
      title: '전화',
      text: '08:00',
    },
    {
      id: '일정.md:2@2025-10-30',
      at: new Date(2025, 9, 30, 22).getTime(),
      title: '밤 기차',
      text: '22:00–02:00',
    },
  ]);
});

test('what has begun doesn’t ring, and the earliest 64 do', () => {
  expect(alarmsOf('- 회의 %10-28 9:00', new Date(2025, 9, 28, 9))).toEqual([]);
  const many = Array.from({ length: 70 }, (_line, i) => `- ${i} %10-29 ${10 + (i % 10)}:00`);
  const alarms = alarmsOf(many.join('\n'));
  expect(alarms).toHaveLength(64);
  expect(alarms.at(-1)?.text).toBe('19:00');
  expect(alarms[0]?.text).toBe('10:00');
});
