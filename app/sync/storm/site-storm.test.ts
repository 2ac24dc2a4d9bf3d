import 'fake-indexeddb/auto';
import { setMaxListeners } from 'node:events';

import { beforeAll, expect, test, vi } from 'vitest';

import { runSiteStorm } from './site-storm';

// Loaded on first use, which takes real time.
import '../account/account-client';
import '../merge-files';

// `STORM_RUNS=500 npx vitest run site-storm` goes on longer. `STORM_SEED=17 STORM_RUNS=1` repeats one storm.
const firstSeed = Number(process.env.STORM_SEED ?? 1);
const runs = Number(process.env.STORM_RUNS ?? 3);

// They take long on purpose, each time another while.
vi.mock('../../../hosts/site/accounts/passwords', () => ({
  hashPassword: async (password: string) => password,
  isPassword: async (password: string, hash: string | null) => password === hash,
}));

beforeAll(async () => {
  // Each page's locks listen to the signal of its sync.
  setMaxListeners(0);
  // The first one loads all that pages and site are made of.
  await runSiteStorm(0, 0, 1, []);
});

test.each([
  ['one person, who finds every word once', 1],
  ['two people at once, who lose no word', 2],
] as const)(
  'whole pages and a real site agree in the end: %s',
  async (_who, people) => {
    const faults: string[] = [];
    for (let seed = firstSeed; seed < firstSeed + runs; seed++) {
      const log: string[] = [];
      const found = await runSiteStorm(seed, 10 + (seed % 8) * 15, people, log);
      if (found.length > 0) console.error([`STORM_SEED=${seed}`, ...log, ...found].join('\n'));
      faults.push(...found.map((fault) => `${seed}: ${fault}`));
    }
    expect(faults).toEqual([]);
  },
  3_600_000,
);
