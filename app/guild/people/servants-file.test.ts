import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { makeMemoryVault } from '~/vault/back-ends/test-memory-vault';
import { startJsonFiles } from '~/vault/files/json-file';
import { beginSession, endSession, vaultState } from '~/vault/session';
import { listedServants, servantsPath } from '~/workspace/servant-ids';
import { servantNames } from '~/workspace/servant-names';

import { defaultServants, nameProblem } from './servant-record';
import {
  changeServants,
  getServants,
  patchServant,
  seedOf,
  servantsLoaded,
  startServants,
} from './servants-file';

let stops: readonly (() => void)[];
beforeEach(() => {
  stops = [startJsonFiles(), startServants()];
});
afterEach(() => {
  for (const stop of stops) stop();
  endSession();
});

function openVault(servants?: unknown, before?: () => Promise<void>) {
  const file = JSON.stringify({ version: 1, later: true, data: { v: servants, also: 1 } });
  const vault = makeMemoryVault({
    key: crypto.randomUUID(),
    ...(before && { before }),
    ...(servants !== undefined && { files: { [servantsPath]: file } }),
  });
  beginSession(vault);
  vaultState.set((state) => ({ ...state, phase: 'ready' }));
  const written = (): unknown => JSON.parse(vault.text(servantsPath) ?? 'null');
  return { vault, written };
}

test('a new vault has two servants, who are written with the first change', async () => {
  const { vault, written } = openVault();
  expect(getServants().map(({ name }) => name)).toEqual(['아리', 'Codex']);
  expect(getServants()).toBe(getServants());
  expect([servantsLoaded(), vault.paths()]).toEqual([false, []]);

  await patchServant('servant_first', { name: '미나', avatar: undefined });
  expect(getServants().map(({ name }) => name)).toEqual(['미나', 'Codex']);
  expect(servantNames.get()).toEqual(['미나', 'Codex']);
  expect(written()).toMatchObject({ version: 1, kind: 'setting', id: 'vesk-servants-v1' });
  expect(listedServants(written())).toMatchObject([
    { id: 'servant_first', name: '미나', epithet: '동반자' },
    { id: 'servant_codex', name: 'Codex' },
  ]);
});

test('what has the wrong type counts as missing, and what others wrote stays', async () => {
  const mina = { id: 'a', name: '미나', aliases: null, personality: 5, seed: -1, wild: 9, mine: 1 };
  const { written } = openVault(JSON.stringify([mina, { id: 'b', name: ' ' }, 'c']));
  await vi.waitFor(() => expect(getServants()).toHaveLength(1));
  expect(getServants()).toMatchObject([
    { id: 'a', aliases: [], personality: '', agentId: 'claude', sigil: 'ᚹ', voice: null },
  ]);
  expect([getServants()[0]?.wild, seedOf('a'), seedOf('')]).toEqual([
    undefined,
    2 ** 32 - 1,
    2_166_136_261,
  ]);

  await patchServant('a', { gist: false });
  expect(written()).toMatchObject({ later: true, data: { also: 1 } });
  expect(listedServants(written())).toMatchObject([{ ...mina, gist: false }, { name: ' ' }, 'c']);
});

test('a change that cannot be written is taken back, and does not come with the next one', async () => {
  let isFull = false;
  const mina = { id: 'a', name: '미나' };
  const { written } = openVault([mina, { id: 'b', name: '유나' }], async () => {
    if (isFull) throw new Error('디스크가 가득 찼습니다');
  });
  const names = () => getServants().map(({ name }) => name);
  await vi.waitFor(() => expect(names()).toEqual(['미나', '유나']));
  isFull = true;
  await expect(changeServants(() => [mina])).rejects.toThrow('가득');
  expect(names()).toEqual(['미나', '유나']);
  isFull = false;
  await patchServant('a', { epithet: '벗' });
  expect(listedServants(written())).toHaveLength(2);
});

test('a list that cannot be read is kept before another takes its place', async () => {
  const { vault } = openVault('[{"id":"a",<<<<');
  await patchServant('servant_codex', { epithet: '벗' });
  expect(vault.text(`.trash/${servantsPath}`)).toContain('<<<<');
});

test('fields of older versions are folded into the personality once', async () => {
  const old = { id: 'a', name: '미나', personality: '밝다.', prompt: ' 반말. ', updatedAt: 1 };
  const { written } = openVault([old, { id: 'b', name: '유나', quirks: [], updatedAt: 1 }]);
  await vi.waitFor(() => expect(listedServants(written())?.[1]).not.toHaveProperty('quirks'));
  const [mina, yuna] = getServants();
  expect(mina).toMatchObject({ personality: '밝다.\n\n반말.', prompt: '' });
  expect([mina?.updatedAt === 1, yuna?.updatedAt]).toEqual([false, 1]);
});

test.each([
  ['코덱스', null, '‘코덱스’ 이름을 다른 서번트가 쓰고 있어요.'],
  [' codex ', 'servant_first', '‘codex’ 이름을 다른 서번트가 쓰고 있어요.'],
  ['아리', 'servant_first', ''],
  ['_미나-2', null, ''],
  ['  ', null, '이름을 적어 주세요.'],
  ...['2미나', '미 나', '@미나'].map((name) => [
    name,
    null,
    expect.stringContaining('띄어쓰기 없이'),
  ]),
])('%j for %s: %s', (name, id, problem) => {
  expect(nameProblem(String(name), id === null ? null : String(id), defaultServants(0))).toEqual(
    problem,
  );
});
