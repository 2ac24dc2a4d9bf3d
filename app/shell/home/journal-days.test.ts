import { expect, test } from 'vitest';

import { journalsBefore } from './journal-days';

test('the journals before a day are listed from the newest on', () => {
  const journals = [
    '2026/11/2026-11-02',
    '2025/12/2025-12-31',
    '2026/11/2026-11-01',
    '2026/11/2026-11-03',
    '2026/11/2026-11-04',
  ];
  const files = journals.map((day) => `Archive/Journal/${day}.md`);
  const inAnotherMonth = 'Archive/Journal/2025/11/2025-12-31.md';
  const found = journalsBefore('Archive/Journal/2026/11/2026-11-03.md', [
    ...files,
    inAnotherMonth,
    '가.md',
  ]);
  expect(found.map(({ path }) => path)).toEqual([files[0], files[2], files[1]]);
});
