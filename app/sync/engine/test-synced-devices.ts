import { afterEach, beforeEach } from 'vitest';

import { pass, stopTime } from '~/vault/storm/storm-weather';

// Loaded on first use, which takes real time.
import '../merge-files';
import { openLocks } from './storm/memory-device';
import { MemorySite } from './storm/memory-site';
import { siteFailure, TestDevice, type Disturbance, type Files } from './storm/test-device';
import type { SyncBackend } from './sync-types';

// Each test of a file that imports this has a site of its own.
export let site: MemorySite;
let cleanUp: readonly (() => void)[];
beforeEach(() => {
  site = new MemorySite();
  cleanUp = [stopTime(), openLocks()];
});
afterEach(() => {
  for (const undo of cleanUp) undo();
});

/** A device that had time to get in step. */
export async function startDevice(
  name: string,
  files?: Files,
  disturbance?: Disturbance,
): Promise<TestDevice> {
  const device = new TestDevice(site, name, files, disturbance);
  device.engine.start();
  await pass(2_000);
  return device;
}

/** The site takes a deletion, and its device hears nothing of that when the connection ends right then. */
export const deafToDeletions =
  (ends: () => boolean) =>
  (own: SyncBackend): Partial<SyncBackend> => ({
    commit: async (items) => {
      const answers = await own.commit(items);
      if (items.some(({ hash }) => hash !== null) || !ends()) return answers;
      throw siteFailure(0);
    },
  });

export const siteFiles = () =>
  Object.fromEntries(
    Array.from(site.files(), ([path, bytes]) => [path, new TextDecoder().decode(bytes)]),
  );
