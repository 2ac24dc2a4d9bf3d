import { expect, test } from 'vitest';

import { windowId } from '~/base/window-id';

import { joinLines } from './other-talk';
import { cutOff, type TalkLine } from './talk-lines';

const line = (id: string, text = id, status: TalkLine['status'] = 'done'): TalkLine => ({
  id,
  role: 'servant',
  text,
  at: Number(id),
  status,
});
const [one, two, three] = [line('1'), line('2'), line('3')];
const phoned: TalkLine = { ...two, via: 'phone' };
const writing = (text: string, window = 'other') => ({ ...line('1', text, 'running'), window });
const [here, cut] = [writing('안', windowId()), cutOff(writing('안'))];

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
  ['the other is behind', [one], [one], [here], [one]],
  ['the other had not heard yet', [one, two], [one, two], [one, three], [one, two, three]],
  [
    'the desktop told the other what was said by phone',
    [one, phoned],
    [one, phoned],
    [one, three],
    [one, three],
  ],
  ['the other takes this window for closed', [here], [here], [cutOff(here)], [here]],
  ['the other writes, and this window missed some of it', [writing('안녕')], [cut], [one], [one]],
  ['the other answers again', [one], [one], [writing('')], [writing('')]],
])('%s', (_, before, mine, theirs, joined) => {
  expect(joinLines(before, mine, theirs)).toEqual(joined);
});

test('what the other repeats changes nothing', () => {
  const mine = [one, two];
  expect(joinLines([one], mine, [{ ...one }, { ...two }])).toBe(mine);
});
