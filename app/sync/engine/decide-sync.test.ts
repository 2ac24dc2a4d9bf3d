import { expect, test } from 'vitest';

import { decideSync, type SyncDecision } from './decide-sync';
import type { AgreedVersion, SyncHead } from './sync-types';

const agreed = (revision: number, hash: string | null): AgreedVersion => ({ revision, hash });
const head = (revision: number, hash: string | null): SyncHead => ({
  path: '글.md',
  revision,
  hash,
  deleted: hash === null,
  bytes: 1,
});

test.each<[SyncDecision, string | null, AgreedVersion | undefined, SyncHead | undefined]>([
  ['none', 'a', agreed(1, 'a'), undefined],
  ['same', 'a', agreed(1, 'a'), head(1, 'a')],
  ['same', 'a', undefined, head(3, 'a')],
  ['same', null, agreed(1, 'a'), head(2, null)],
  ['pull', null, undefined, head(1, 'a')],
  ['pull', 'a', agreed(1, 'a'), head(2, null)],
  ['push', 'a', undefined, undefined],
  ['push', null, agreed(1, 'a'), head(1, 'a')],
  ['push', 'a', agreed(2, null), head(2, null)],
  ['conflict', 'b', undefined, head(1, 'a')],
  ['conflict', null, agreed(1, 'a'), head(2, 'b')],
  ['missing-history', 'b', agreed(1, 'a'), undefined],
  ['older-history', 'a', agreed(2, 'a'), head(1, 'a')],
])('%s: %s here, %o agreed, %o at the site', (decision, local, known, newest) => {
  expect(decideSync(local, known, newest)).toBe(decision);
});
