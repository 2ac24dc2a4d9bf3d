import 'fake-indexeddb/auto';
import { setMaxListeners } from 'node:events';

import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';

import { stopTime } from '~/vault/storm/storm-weather';

import { runSiteStorm } from './site-storm';
import { StormSite } from './storm-site';

// `STORM_RUNS=500 npx vitest run site-storm` goes on longer, `STORM_SEED=17` begins with another storm. The site works
// in real time, so that a seed takes nearly the same course again, but not quite: what happened is told at once.
const firstSeed = Number(process.env.STORM_SEED ?? 1);
const runs = Number(process.env.STORM_RUNS ?? 3);

const site = new StormSite();
beforeAll(() => {
  // Each page's locks listen to the signal of its sync.
  setMaxListeners(0);
  return site.start();
});
afterAll(() => site.clear());

let resume: () => void;
beforeEach(() => {
  resume = stopTime();
});
afterEach(() => resume());

test.each([
  ['one person, who finds every word once', 1],
  ['two people at once, who lose no word', 2],
] as const)(
  'whole pages and a real site agree in the end: %s',
  async (_who, people) => {
    for (let seed = firstSeed; seed < firstSeed + runs; seed++) {
      const log: string[] = [];
      const faults = await runSiteStorm(site, seed, 10 + (seed % 8) * 15, people, log);
      if (faults.length > 0) console.error(log.join('\n'));
      expect(faults, `STORM_SEED=${seed}`).toEqual([]);
    }
  },
  3_600_000,
);
