import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { makeMemoryVault, type MemoryVaultOptions } from '~/vault/back-ends/test-memory-vault';
import { tellExternalChange } from '~/vault/changes';
import { startJsonFiles } from '~/vault/files/json-file';
import { beginSession, endSession, openSession, vaultState } from '~/vault/session';

import { emptySong } from '../song/song-records';
import { flowFile } from './flow-file';
import { copyPiece, keepClip, keepPiece, removePiece, renamePiece } from './library';
import { snapshot } from './write-piece';

const path = '.vesk/modes/flow/data.json';

let stop: () => void;
beforeEach(() => {
  stop = startJsonFiles();
});
afterEach(() => {
  stop();
  endSession();
});

const openVault = (options: MemoryVaultOptions = {}) => {
  const vault = makeMemoryVault(options);
  const session = beginSession(vault);
  vaultState.set((state) => ({ ...state, phase: 'ready' }));
  return { vault, session };
};

const piece = snapshot(emptySong, 0);

const file = (presets: object, more: object = {}) => JSON.stringify({ ...more, presets });
const names = () => [...flowFile.store.get().presets.keys()];
const textOf = (name: string) => {
  const kept = flowFile.store.get().presets.get(name);
  if (!kept) throw new Error(`No piece ${name}`);
  return kept;
};

test('pieces that two devices keep at once are both there, and what belongs to others stays', async () => {
  const files = {
    [path]: file({ 'Lento Drift': { bpm: 60 }, Drift: {}, 2024: {} }, { x: [1, '}'] }),
  };
  const { vault, session } = openVault({ files });
  await vi.waitFor(() => expect(names()).toEqual(['2024', 'Drift (2)', 'Drift']));
  vault.outside(path, file({ Drift: {}, 밤비: { bpm: 78 } }, { x: [1, '}'] }));
  expect(await keepPiece(session, '밤비', piece)).toBe('밤비 (2)');
  expect(await copyPiece(session, '밤비', textOf('밤비'))).toBe('밤비 사본');
  expect(await copyPiece(session, '밤비', textOf('밤비'))).toBe('밤비 사본 2');
  await renamePiece(session, 'Drift', '__proto__');
  await renamePiece(session, '밤비', '밤비 (2)');
  const all = ['__proto__', '밤비', '밤비 (2)', '밤비 사본', '밤비 사본 2'];
  expect(names()).toEqual(all);
  const written = JSON.parse(vault.text(path) ?? '');
  expect(Object.keys(written.presets)).toEqual(all);
  expect(written.x).toEqual([1, '}']);
});

test('a deletion spares what was edited meanwhile', async () => {
  const { vault, session } = openVault({ files: { [path]: file({ 하나: { bpm: 60 }, 둘: {} }) } });
  await vi.waitFor(() => expect(names()).toEqual(['하나', '둘']));
  const [one, two] = [textOf('하나'), textOf('둘')];
  vault.outside(path, file({ 하나: { bpm: 90 }, 둘: {} }));
  const gone = Promise.all([removePiece(session, '하나', one), removePiece(session, '둘', two)]);
  expect(await gone).toEqual([false, true]);
  expect(names()).toEqual(['하나']);
  expect(JSON.parse(vault.text(path) ?? '').presets).toEqual({ 하나: { bpm: 90 } });
});

test('a library whose file is deleted is written again, an empty one is not', async () => {
  const { vault, session } = openVault();
  await keepPiece(session, '밤비', piece);
  const before = vault.text(path);
  vault.outside(path, null);
  tellExternalChange([path]);
  await vi.waitFor(() => expect(vault.text(path)).toBe(before));

  await removePiece(session, '밤비', textOf('밤비'));
  vault.outside(path, null);
  tellExternalChange([path]);
  await flowFile.reload();
  expect(vault.text(path)).toBeUndefined();
});

test.each([
  '{"presets": {"하나": {"bpm": 6',
  '{"presets": {"하나": {"bpm": [1, 2}}}}',
  '{"presets": {},}',
  '{"presets": {}} {}',
  '{"x": {x}}',
])('a file that is no JSON stays as it is: %s', async (broken) => {
  const { vault, session } = openVault({ files: { [path]: broken } });
  await expect(keepPiece(session, '밤비', piece)).rejects.toThrow('그대로 두었어요');
  expect(vault.text(path)).toBe(broken);
  expect(names()).toEqual([]);
  // Somebody mends it, and nobody has told of that yet.
  vault.outside(path, '{"presets": {"하나": {"bpm": 66}}}');
  await keepPiece(session, '밤비', piece);
  expect(names()).toEqual(['하나', '밤비']);
});

test('what could not be written is not in the list, and a clip is written as it was', async () => {
  let isFull = true;
  const { vault, session } = openVault({
    before: async (operation) => {
      if (isFull && operation === 'write') throw new Error('디스크가 가득 찼습니다');
    },
  });
  await expect(keepPiece(session, '밤비', piece)).rejects.toThrow('가득');
  expect(names()).toEqual([]);
  isFull = false;
  const clip = { v: 1, name: '가득 / 11/3 23:08', at: 5, dur: 2.5, ev: [['v', 0.25]] };
  await keepClip(openSession(), 'c1', clip);
  expect(JSON.parse(vault.text(path) ?? '')).toEqual({ presets: {}, clips: { c1: clip } });
});
