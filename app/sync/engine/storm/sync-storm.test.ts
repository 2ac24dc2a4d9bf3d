import { afterEach, beforeEach, expect, test } from 'vitest';

import { stopTime } from '~/vault/storm/storm-weather';

// Loaded on first use, which takes real time.
import '../../merge-files';
import { openLocks } from './memory-device';
import { runSyncStorm } from './sync-storm';

// `STORM_RUNS=2000 npx vitest run sync-storm` goes on longer; `STORM_SEED=17 STORM_RUNS=1` repeats one
// storm and tells what happened in it.
const firstSeed = Number(process.env.STORM_SEED ?? 1);
const runs = Number(process.env.STORM_RUNS ?? 20);

let cleanUp: readonly (() => void)[];
beforeEach(() => {
  cleanUp = [stopTime(), openLocks()];
});
afterEach(() => {
  for (const undo of cleanUp) undo();
});

test.each([
  ['one person, who finds every word once', 1],
  ['two people at once, who lose no word', 2],
] as const)(
  'two devices agree in the end: %s',
  async (_who, people) => {
    for (let seed = firstSeed; seed < firstSeed + runs; seed++) {
      const log: string[] = [];
      const faults = await runSyncStorm(seed, 20 + (seed % 8) * 20, people, log);
      if (faults.length > 0 && runs === 1) console.error(log.join('\n'));
      expect(faults, `STORM_SEED=${seed}`).toEqual([]);
    }
  },
  3_600_000,
);
