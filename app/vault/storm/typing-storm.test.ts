import 'fake-indexeddb/auto';
import { expect, test } from 'vitest';

import { addTally, noWords } from './storm-tally';
import { runTypingStorm } from './typing-storm';

// `STORM_RUNS=1000 npx vitest run typing-storm` goes on longer; `STORM_SEED=17 STORM_RUNS=1` repeats one
// storm and tells what happened in it.
const firstSeed = Number(process.env.STORM_SEED ?? 1);
const runs = Number(process.env.STORM_RUNS ?? 24);

test('what is typed is in its file once, whatever happens to files and windows', async () => {
  let total = noWords;
  for (let seed = firstSeed; seed < firstSeed + runs; seed++) {
    const log: string[] = [];
    const { faults, tally } = await runTypingStorm(seed, 10 + (seed % 8) * 20, log);
    total = addTally(total, tally);
    if (faults.length > 0 && process.env.STORM_SEED) console.error(log.join('\n'));
    expect(faults, `STORM_SEED=${seed}`).toEqual([]);
  }
  if (process.env.STORM_RUNS) console.warn(total);
}, 3_600_000);
