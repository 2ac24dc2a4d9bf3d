import { expect, test } from 'vitest';

import type { TalkLine } from '~/guild/talk/talk-lines';

import { daySeparatorLabel } from '../line-times';
import { roomRows } from './room-rows';

const line = (role: TalkLine['role'], at: Date): TalkLine => ({
  id: String(at.getTime()),
  role,
  text: '…',
  at: at.getTime(),
});
const evening = (minute: number, second = 0) => new Date(2027, 0, 1, 23, minute, second);

test('lines in quick succession share a time, and each day has its own heading', () => {
  const rows = roomRows([
    line('servant', evening(50)),
    line('servant', evening(51, 30)),
    line('servant', evening(55)),
    line('user', evening(55, 10)),
    line('user', evening(59, 40)),
    line('user', new Date(2027, 0, 2, 0, 0, 10)),
  ]);
  const shown = rows.map((row) => (row.kind === 'line' ? row.showTime : row.kind));
  expect(shown).toEqual(['day', false, true, true, true, true, 'day', true]);
});

test('what was said at a game is one row', () => {
  const at = (minute: number) => ({ ...line('servant', evening(minute)), place: '체스' });
  const rows = roomRows([at(1), at(2), at(3), line('user', evening(4)), at(5)]);
  const shown = rows.map((row) => (row.kind === 'place' ? row.lines.length : row.kind));
  expect(shown).toEqual(['day', 3, 'line', 1]);
});

test('the days near to now have names', () => {
  const now = new Date(2027, 0, 2, 10).getTime();
  const label = (...date: [number, number, number, number?]) =>
    daySeparatorLabel(new Date(...date).getTime(), now);
  expect([label(2027, 0, 2, 9), label(2027, 0, 1, 23)]).toEqual(['오늘', '어제']);
  expect(label(2027, 2, 2)).toMatch(/^3월 2일/);
  expect(label(2026, 10, 2)).toMatch(/^2026년 11월 2일/);
});
