import { expect, test } from 'vitest';

import { joinLines } from './other-talk';
import type { TalkLine } from './talk-lines';

const line = (id: string, text = id, status: TalkLine['status'] = 'done'): TalkLine => ({
  id,
  role: 'servant',
  text,
  at: Number(id),
  status,
});
const [one, two, three] = [line('1'), line('2'), line('3')];

test.each([
  ['both said something', [one], [one, three], [one, two], [one, two, three]],
  ['the other removed a line', [one, two], [one, two, three], [two], [two, three]],
  ['the other went on', [line('1', '안', 'running')], [line('1', '안', 'running')], [one], [one]],
  [
    'this window went on',
    [line('1', '안', 'running')],
    [one],
    [line('1', '안녕', 'running')],
    [one],
  ],
  ['the other is behind', [one], [one], [line('1', '안', 'running')], [one]],
])('%s', (_, before, mine, theirs, joined) => {
  expect(joinLines(before, mine, theirs)).toEqual(joined);
});

test('what the other repeats changes nothing', () => {
  const mine = [one, two];
  expect(joinLines([one], mine, [{ ...one }, { ...two }])).toBe(mine);
});
