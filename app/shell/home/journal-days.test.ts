import { expect, test } from 'vitest';

import { journalDays } from './journal-days';

test('journals are listed from the newest on', () => {
  const journals = ['2026/11/2026-11-04', '2025/12/2025-12-31', '2026/11/2026-11-03'];
  const files = journals.map((day) => `Archive/Journal/${day}.md`);
  const inAnotherMonth = 'Archive/Journal/2025/11/2025-12-31.md';
  expect(journalDays([...files, inAnotherMonth, '가.md']).map(({ path }) => path)).toEqual([
    files[0],
    files[2],
    files[1],
  ]);
});
