import { afterAll, beforeAll, expect, test } from 'vitest';

import { fieldsOf, textOf } from '~/base/fields';
import { makeMemoryVault } from '~/vault/back-ends/memory-vault';
import { makeLuck } from '~/vault/storm/storm-weather';

import { openTestSite, type Visitor } from '../../../hosts/site/site-visitor';
import { memoryAdapter, openLocks } from '../engine/storm/memory-device';
import { createSyncEngine } from '../engine/sync-engine';
import { connectVault } from './cloud-vaults';
import { createTrialRoad } from './trial-road';

let site: Awaited<ReturnType<typeof openTestSite>>;
let closeLocks = () => {};
beforeAll(async () => {
  site = await openTestSite();
  closeLocks = openLocks();
});
afterAll(async () => {
  closeLocks();
  await site.close();
});

const luck = makeLuck(Number(process.env.STORM_SEED ?? 1));
const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** A device whose line loses one answer to a commit in five until it is mended. */
async function openDevice(visitor: Visitor, userId: string, name: string) {
  const vault = makeMemoryVault({ name });
  const road = createTrialRoad(visitor);
  const line = { isGood: false };
  const lossy = {
    ...road,
    fetch: async (address: string, request: RequestInit) => {
      const answer = await road.fetch(address, request);
      const isLost = !line.isGood && address.endsWith('/commit') && luck.chance(0.2);
      if (isLost) throw new TypeError('Failed to fetch');
      return answer;
    },
  };
  const { backend } = await connectVault(userId, 'storm-vault', '집', lossy);
  const engine = createSyncEngine(memoryAdapter(vault, new Map()), backend, {
    scope: name,
    onStatus: () => {},
  });
  engine.start();
  return { vault, engine, line };
}

test('two devices on a bad line agree in the end and lose no word', async () => {
  const visitor = site.visitor();
  const { fields } = await visitor.signUp('storm@vesk.example');
  const userId = textOf(fieldsOf(fields.user).id);
  const devices = [await openDevice(visitor, userId, 'X'), await openDevice(visitor, userId, 'Y')];
  const words: string[] = [];
  for (let step = 0; step < 80; step++) {
    const device = luck.pick(devices);
    const path = luck.pick(['하나.md', '둘.md', '그림/셋.md']);
    if (!device || !path) continue;
    const lines = (device.vault.text(path) ?? '').split('\n');
    const word = `w${step}.`;
    words.push(word);
    lines.splice(luck.below(lines.length), 0, word);
    device.vault.outside(path, lines.join('\n'));
    void device.engine.syncNow();
    await wait(luck.below(60));
  }
  const files = () =>
    devices.map(({ vault }) =>
      vault
        .paths()
        .filter((path) => !path.startsWith('.trash/'))
        .map((path) => `${path}\n${vault.text(path)}`)
        .sort()
        .join('\n'),
    );
  for (const { line } of devices) line.isGood = true;
  await expect
    .poll(
      async () => {
        for (const { engine } of devices) await engine.syncNow();
        for (const { engine } of devices) await engine.syncNow();
        const [one, other] = files();
        return one === other && devices.every(({ engine }) => engine.status.phase === 'idle');
      },
      { timeout: 50_000 },
    )
    .toBe(true);
  const [all = ''] = files();
  expect(words.filter((word) => !all.includes(word))).toEqual([]);
  await Promise.all(devices.map(({ engine }) => engine.stop()));
}, 60_000);
