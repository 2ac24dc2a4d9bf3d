import { expect, test } from 'vitest';

import type { Channel, ChannelLine } from './channels';
import { joinRooms } from './other-rooms';

const line = (at: number): ChannelLine => ({
  id: `${at}`,
  by: 'user',
  text: `${at}`,
  at,
  status: 'done',
});
const room = (id: string, ats: readonly number[] = [], change: Partial<Channel> = {}): Channel => ({
  id,
  name: '모임',
  members: ['아리'],
  createdAt: 1,
  lines: ats.map(line),
  ...change,
});
const rooms = (...all: readonly Channel[]) => Object.fromEntries(all.map((one) => [one.id, one]));

test.each([
  ['both opened one', rooms(), rooms(room('a')), rooms(room('b')), rooms(room('a'), room('b'))],
  [
    'both said something',
    rooms(room('a', [1])),
    rooms(room('a', [1, 3])),
    rooms(room('a', [1, 2])),
    rooms(room('a', [1, 2, 3])),
  ],
  ['each deleted one', rooms(room('a'), room('b')), rooms(room('a')), rooms(room('b')), rooms()],
  [
    'one was renamed, and its servants came and went',
    rooms(room('a')),
    rooms(room('a', [], { members: ['아리', '보라'] })),
    rooms(room('a', [], { name: '새 모임', members: ['민수'] })),
    rooms(room('a', [], { name: '새 모임', members: ['보라', '민수'] })),
  ],
])('%s in two windows', (_, before, mine, theirs, joined) => {
  expect(joinRooms(before, mine, theirs)).toEqual(joined);
});

test('what the other window repeats changes nothing', () => {
  const mine = rooms(room('a', [1, 2]));
  expect(joinRooms(rooms(), mine, structuredClone(mine))).toBe(mine);
});
