import { afterEach, expect, test, vi } from 'vitest';

import { appLogStore, clearAppLog } from '~/base/app-log';
import { noModels, registerBrain } from '~/guild/brains/brains';
import { localBrain } from '~/guild/brains/local-brain';
import { makeMemoryVault } from '~/vault/back-ends/test-memory-vault';
import { tellExternalChange } from '~/vault/changes';
import { startJsonFiles } from '~/vault/files/json-file';
import { beginSession, endSession, vaultState } from '~/vault/session';
import { modeRegistry } from '~/workspace/mode-registry';
import { nowPlayingStore, setNowPlaying } from '~/workspace/now-playing';

import { parseModeManifest } from './manifest';
import { buildModeApi } from './mode-api';
import { ModeRun } from './mode-run';

afterEach(() => {
  endSession();
  clearAppLog();
});

function start(name: string) {
  const { manifest } = parseModeManifest(name, '{}');
  if (!manifest) throw new Error('없는 모드');
  const vault = makeMemoryVault();
  const source = { script: '', styles: null, hash: '', stamp: '' };
  const run = new ModeRun(name, manifest, beginSession(vault), source);
  return { vault, run, api: buildModeApi(run) };
}

test('what a plug-in adds under a name takes the place of its earlier one, and of nobody else’s', async () => {
  const { run, api } = start('시계');
  const other = start('종');
  const command = (name: string) => ({ id: '보기', name, run: () => undefined });
  const removeFirst = api.commands.add(command('첫째'));
  other.api.commands.add(command('남의 것'));
  const removeNext = api.commands.add({ name: '이름 없는 것', run: () => undefined });
  api.commands.add(command('둘째'));
  const names = () => modeRegistry.get().commands.map(({ name }) => name);
  expect(names()).toEqual(['남의 것', '이름 없는 것', '둘째']);
  removeFirst();
  removeNext();
  expect(names()).toEqual(['남의 것', '둘째']);
  await run.end();
  expect(names()).toEqual(['남의 것']);
  await other.run.end();
});

test('a plug-in’s own data is not written over what others made of it', async () => {
  const { vault, api } = start('시계');
  const path = '.vesk/modes/시계/data.json';
  expect(await api.data.load()).toBeNull();
  await Promise.all([api.data.save({ hour: 1 }), api.data.save({ hour: 2 })]);
  expect(vault.text(path)).toBe('{\n  "hour": 2\n}\n');
  vault.outside(path, '{"hour": 3}');
  await expect(api.data.save({ hour: 4 })).rejects.toThrow(`FILE_CHANGED: ${path}`);
  expect(await api.data.load()).toEqual({ hour: 3 });
  await api.data.save(undefined);
  expect(await api.data.load()).toBeNull();
});

test('a plug-in hears of changes until it ends, and its failures are logged under its name', async () => {
  const { run, api } = start('시계');
  const heard: unknown[] = [];
  api.vault.onChange(async (paths) => {
    heard.push(paths);
    throw new Error('멈췄어요');
  });
  tellExternalChange(null);
  await api.vault.write('a.md', '');
  await run.end();
  await api.vault.write('b.md', '');
  expect(heard).toEqual([null, ['a.md']]);
  await vi.waitFor(() =>
    expect(appLogStore.get().map(({ text }) => text)).toEqual([
      '시계 — 멈췄어요',
      '시계 — 멈췄어요',
    ]),
  );
});

test('the music of a plug-in ends with it, that of others goes on', async () => {
  const first = start('피리');
  first.api.music.playing({ song: 7, title: '가'.repeat(80) });
  const playing = { source: '피리', song: '7', title: '가'.repeat(60), about: '' };
  expect(nowPlayingStore.get()).toMatchObject(playing);
  await first.run.end();
  expect(nowPlayingStore.get()).toBeNull();

  const second = start('북');
  second.api.music.playing({ song: 1 });
  setNowPlaying({ source: 'Flow', song: '', title: '', about: '' });
  await second.run.end();
  expect(nowPlayingStore.get()?.source).toBe('Flow');
  setNowPlaying(null);
});

const model = { id: 'qwen', name: '', description: '', reasoningLevels: [], defaultReasoning: '' };

test('a plug-in reaches the vault’s servants, and the first one when it names none', async () => {
  const stopFiles = startJsonFiles();
  const { run, vault, api } = start('종');
  const servants = ['미나', '코코'].map((name, index) => ({ id: `s${index}`, name }));
  vault.outside('.vesk/settings/vesk-servants-v1.json', JSON.stringify({ data: { v: servants } }));
  vaultState.set((state) => ({ ...state, phase: 'ready' }));
  expect(await api.servants.list()).toEqual(servants);
  expect(await api.servants.askLocal('s1', '안녕')).toBeNull();
  const takeOut = registerBrain({
    ...localBrain,
    ready: () => true,
    models: async () => ({ ...noModels(''), available: true, modelOptions: [model] }),
    ask: async ({ model: id, prompt, json }) => `${id} ${prompt} ${json}`,
  });
  expect(await api.servants.askLocal('없는 서번트', 3)).toBe('qwen 3 true');
  takeOut();
  await run.end();
  stopFiles();
});
