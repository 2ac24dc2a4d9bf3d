import { expect, test } from 'vitest';

import { parseWork } from './work-orders';

test.each([
  ['네: ```{"work":true,"kind":"look","target":"x","task":" 일정  보기"}```', 'look', ''],
  ['{"work":true,"kind":"done","target":"보고서","task":"끝"}', 'done', '보고서'],
  ['{"work":true,"kind":"plan","target":"","task":"끝"}', 'other', ''],
  ['{"work":true,"kind":"지우기","target":"일지","task":"끝"}', 'other', ''],
  ['{"work":"true","kind":"done","target":"보고서","task":"끝"}', undefined, undefined],
  ['{"work":true,"kind":"done","target":"보고서"}', undefined, undefined],
])('%s orders %s', (answer, kind, target) => {
  const order = parseWork(answer);
  expect([order?.kind, order?.target]).toEqual([kind, target]);
});
