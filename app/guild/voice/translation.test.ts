import { expect, test } from 'vitest';

import { readTranslation } from './translation';

test.each([
  ['```json\n{"speech": " はい、そうです。 "}\n```', 'はい、そうです。'],
  ['Here: {"speech":"行こう"} done', '行こう'],
  ['はい。', 'はい。'],
  ['{"speech":"네"}', ''],
  ['はい 네', ''],
  ['{broken', ''],
  [`あ${'い'.repeat(32_000)}`, ''],
])('%j reads as %j', (reply, japanese) => {
  expect(readTranslation(reply)).toBe(japanese);
});
