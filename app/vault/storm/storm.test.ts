import 'fake-indexeddb/auto';
import { afterEach, beforeEach, expect, test } from 'vitest';

import { runStorm } from './storm';
import { addTally, noWords } from './storm-tally';
import { openBrowser, stopTime } from './storm-weather';

// `STORM_RUNS=2000 npx vitest run storm` goes on longer; `STORM_SEED=17 STORM_RUNS=1` repeats one
// storm and tells what happened in it.
const firstSeed = Number(process.env.STORM_SEED ?? 1);
const runs = Number(process.env.STORM_RUNS ?? 60);

let resume: () => void;
let closeBrowser: () => void;
beforeEach(() => {
  resume = stopTime();
  closeBrowser = openBrowser();
});
afterEach(() => {
  closeBrowser();
  resume();
});

test('no word is lost or ends in another vault, whatever happens at once', async () => {
  let total = noWords;
  for (let seed = firstSeed; seed < firstSeed + runs; seed++) {
    const log: string[] = [];
    const { faults, tally } = await runStorm(seed, 300, log);
    total = addTally(total, tally);
    if (faults.length > 0 && process.env.STORM_SEED) console.error(log.join('\n'));
    expect(faults, `STORM_SEED=${seed}`).toEqual([]);
  }
  if (process.env.STORM_RUNS) console.warn(total);
}, 3_600_000);
