import { encodeUtf8 } from '~/base/bytes';

import type { MemoryVault } from '../back-ends/test-memory-vault';
import { readVaultText, writeVaultText } from '../files/files';
import { vaultJsonStore } from '../files/json-file';
import {
  createScroll,
  deleteFolder,
  moveFolderInto,
  moveScrollInto,
  renameFolder,
  renameScroll,
  trashScroll,
} from '../scrolls/scroll-actions';
import { openSession } from '../session';
import { commitVersion } from '../versions/commit';
import { restoreVersion, versionsOf } from '../versions/version-texts';
import { changeDoc } from '../documents/documents';
import type { Letter } from './storm-words';
import { allText, anyScroll, letterOf, withWord, type StormWorld } from './storm-world';

const folders = ['Notes', 'Area', 'Area/집'];
const names = ['하루', '읽을 것', '생각', '제목 없음'];

/** Ticks a quest of any scroll. */
export async function tick(world: StormWorld): Promise<void> {
  const { luck, words, note } = world;
  const path = anyScroll(world);
  let ticked = '';
  try {
    await changeDoc(path, (text) => {
      words.releaseTick(ticked);
      const quest = luck.pick(text?.match(/\[ \] [ab]\d+/g) ?? []);
      if (text === null || quest === undefined) return null;
      ticked = quest.replace('[ ]', '[x]');
      note(`tick ${ticked} in ${path}`);
      if (words.has(quest.slice(4))) words.keep(ticked);
      return text.replace(/\[ \] [ab]\d+/g, (found) => (found === quest ? ticked : found));
    });
  } catch (error) {
    words.releaseTick(ticked);
    throw error;
  }
}

/** Writes a new word, which may be gone when that fails. */
async function write(
  { words, note }: StormWorld,
  letter: Letter,
  job: (word: string) => Promise<unknown>,
): Promise<void> {
  const word = words.next(letter);
  words.keep(word);
  note(`write ${word}`);
  try {
    await job(word);
  } catch (error) {
    words.release(word);
    throw error;
  }
}

/** A plug-in, for instance, reads and writes a file by itself. */
export async function writeDirectly(world: StormWorld): Promise<void> {
  // A file that changes on its way to another place may be left in both.
  if (world.isFair) return;
  const path = anyScroll(world);
  const session = openSession();
  const letter = letterOf(session);
  const found = await readVaultText(path, session);
  if (!found) return;
  await write(world, letter, async (word) => {
    try {
      await writeVaultText(path, withWord(world, found.text, word), found.hash, session);
    } catch (error) {
      // The answer may have been lost; whoever watches the folder sees what is there.
      const storage = world.storages[letter];
      storage.outside(path, storage.text(path) ?? null);
      throw error;
    }
  });
}

/** Another program works on any of the two vaults. */
export async function writeOutside(world: StormWorld): Promise<void> {
  const { luck, words, note, isFair, underWay } = world;
  if (isFair && underWay > 0) return;
  const letter = luck.pick<Letter>(['a', 'b']) ?? 'a';
  const storage = world.storages[letter];
  const path = luck.pick(storage.paths().filter((name) => !name.startsWith('.')));
  if (path === undefined) return;
  const text = storage.text(path) ?? '';
  if (luck.chance(0.1)) {
    note(`outside ${letter}:${path} deleted`);
    words.release(text);
    return storage.outside(path, null);
  }
  const place = `${luck.pick(folders)}/${luck.pick(names)}.md`;
  if (!isFair && luck.chance(0.1) && storage.text(place) === undefined) {
    note(`outside ${letter}:${path} is at ${place}`);
    storage.outside(place, text);
    return storage.outside(path, null);
  }
  await write(world, letter, async (word) => {
    const next = withWord(world, text, word);
    // An older program may write Hangul in its own way.
    const isForeign = !isFair && luck.chance(0.05);
    storage.outside(path, isForeign ? new Uint8Array([...encodeUtf8(next), 0xc7]) : next);
    note(`outside ${letter}:${path} = ${JSON.stringify(storage.text(path))}`);
  });
}

/** The person records a version, or gives a scroll an earlier text. */
export async function keepHistory(world: StormWorld): Promise<void> {
  const { luck, words, note, isFair } = world;
  if (luck.chance(0.4)) {
    note('commit');
    await commitVersion('');
    return;
  }
  const path = anyScroll(world);
  const version = luck.pick(versionsOf(path));
  // Words come back that may be elsewhere by now.
  if (!version?.hash || isFair) return;
  const letter = letterOf(openSession());
  note(`restore ${path}`);
  await restoreVersion(path, version.hash).finally(() =>
    words.releaseMissing(letter, allText(world.storages[letter])),
  );
}

/** The person brings order into the tree. */
export async function rearrange(world: StormWorld): Promise<void> {
  const { luck, note } = world;
  const path = anyScroll(world);
  const folder = luck.pick(folders) ?? '';
  const other = luck.pick(['', ...folders]) ?? '';
  const name = luck.pick(names) ?? '';
  note(`rearrange ${path} ${folder} ${other} ${name}`);
  const move = luck.pick<() => Promise<unknown>>([
    () => createScroll(folder),
    () => renameScroll(path, name),
    () => renameScroll(path, name),
    () => moveScrollInto(path, folder),
    () => trashScroll(path),
    () => renameFolder(folder, name),
    () => moveFolderInto(folder, other),
    async () => luck.chance(0.2) && deleteFolder(folder),
  ]);
  world.underWay++;
  await move?.().finally(() => world.underWay--);
}

const dataPath = '.vesk/data/storm.json';
const dataFile = vaultJsonStore<readonly unknown[]>(
  dataPath,
  (json) => (Array.isArray(json) ? json : []),
  [],
);

const dataIn = (storage: MemoryVault): readonly unknown[] =>
  JSON.parse(storage.text(dataPath) ?? '[]') as readonly unknown[];

/** A data file changes here, and at times on another device. */
export async function updateData(world: StormWorld): Promise<void> {
  const letter = letterOf(openSession());
  const storage = world.storages[letter];
  world.underWay++;
  await write(world, letter, async (word) => {
    if (world.luck.chance(0.8)) await dataFile.update((list) => [...list, word]);
    else storage.outside(dataPath, JSON.stringify([...dataIn(storage), word]));
  }).finally(() => world.underWay--);
}

/** Whether the application shows the data that are stored. */
export const showsData = (storage: MemoryVault): boolean =>
  JSON.stringify(dataFile.store.get()) === JSON.stringify(dataIn(storage));
