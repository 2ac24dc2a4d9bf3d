import { expect, test } from 'vitest';

import { ownersOf } from './other-users';

const table = `  sl  local_address rem_address   st tx_queue rx_queue tr tm->when retrnsmt   uid  timeout inode
   0: 0100007F:20B8 00000000:0000 0A 00000000:00000000 00:00000000 00000000  1000        0 1113 1 0 100 0 0 10 0
   1: 0100007F:20B8 0100007F:C350 01 00000000:00000000 00:00000000 00000000  1000        0 1114 1 0 20 4 30 10 -1
   2: 0100007F:C350 0100007F:20B8 01 00000000:00000000 00:00000000 00000000  1001        0 1115 1 0 20 4 30 10 -1
`;

test('the system tells who is at the other end of a connection', () => {
  expect(ownersOf(table, 50_000, 8376)).toEqual([1001]);
  expect(ownersOf(table, 50_001, 8376)).toEqual([]);
});
