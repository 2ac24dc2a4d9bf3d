import { fieldsOf, isRecord, type Fields } from '~/base/fields';
import { servantSeed } from '~/grammar/servant-seed';
import { updateOrTakeBack, vaultJsonStore } from '~/vault/files/json-file';
import { listedServants, servantsPath } from '~/workspace/servant-ids';
import { servantNames } from '~/workspace/servant-names';

import { lastResult } from '../last-result';
import { defaultServants, normalizeServants, type ServantRecord } from './servant-record';

/** Null as long as the vault has no such file. Its first servants are only written with a change to them. */
const servantsFile = vaultJsonStore<Fields | null>(servantsPath, readFile, null);

function readFile(json: unknown): Fields | null {
  if (!isRecord(json)) return null;
  // Taken for broken, so that a copy is kept before a change writes the first servants in its place.
  if (fieldsOf(json.data).v !== undefined && !listedServants(json)) {
    throw new Error('서번트 목록을 읽을 수 없어요');
  }
  return json;
}

/** One list for one file, so that screens only follow real changes. */
const servantsIn = lastResult((file: Fields | null) => normalizeServants(file, Date.now()));

/** The vault's servants in their order, never none. */
export const getServants = (): readonly ServantRecord[] => servantsIn(servantsFile.store.get());

export const useServants = (): readonly ServantRecord[] => servantsFile.store.use(servantsIn);

export const subscribeServantList = (listener: () => void): (() => void) =>
  servantsFile.store.subscribe(listener);

/** Whether the vault's own servants are known, and `getServants` doesn't just answer the first two. */
export const servantsLoaded = (): boolean => servantsFile.store.get() !== null;

export const servantById = (id: string): ServantRecord | undefined =>
  getServants().find((servant) => servant.id === id);

/** The number from which the servant's leanings are drawn. */
export const seedOf = (id: string): number => servantSeed(servantById(id) ?? { id });

/** The servants as the file has them: unchecked, with what other versions wrote. */
type Entries = readonly unknown[];

/** The one way to change the servants. `change` may run twice, so ids and times are made outside it. */
export function changeServants(change: (entries: Entries) => Entries): Promise<void> {
  const first = defaultServants(Date.now());
  return updateOrTakeBack(servantsFile, (file) => {
    const entries = change(listedServants(file) ?? first);
    const data = { ...fieldsOf(file?.data), v: JSON.stringify(entries) };
    return { version: 1, kind: 'setting', id: 'vesk-servants-v1', ...file, data };
  });
}

/** Lays fields over those of one servant; undefined removes a field. A function is given what the file has. */
export function patchServant(
  id: string,
  patch: Partial<ServantRecord> | ((entry: Fields) => Partial<ServantRecord>),
): Promise<void> {
  const updatedAt = Date.now();
  const patched = (entry: Fields) => ({
    ...entry,
    ...(patch instanceof Function ? patch(entry) : patch),
    updatedAt,
  });
  return changeServants((entries) =>
    entries.map((entry) => (isRecord(entry) && entry.id === id ? patched(entry) : entry)),
  );
}

/**
 * Moves what older versions kept as `prompt` into the personality, and drops their `quirks`. Null when no
 * servant has either.
 */
export function foldOldFields(entries: Entries, now: number): Entries | null {
  const oldPrompt = (entry: Fields) =>
    typeof entry.prompt === 'string' ? entry.prompt.trim() : '';
  const isOld = (entry: unknown) =>
    isRecord(entry) && (oldPrompt(entry) !== '' || Object.hasOwn(entry, 'quirks'));
  if (!entries.some(isOld)) return null;
  return entries.map((entry) => {
    if (!isRecord(entry)) return entry;
    const { quirks: _, ...folded } = entry;
    const prompt = oldPrompt(entry);
    if (prompt === '') return folded;
    const own = typeof entry.personality === 'string' ? entry.personality.trim() : '';
    const personality = own === '' ? prompt : `${own}\n\n${prompt}`;
    return { ...folded, personality, prompt: '', updatedAt: now };
  });
}

/** Keeps the servants' names at hand for the editor, and brings records of older versions in order. */
export function startServants(): () => void {
  let isFolding = false;
  const fold = async () => {
    const now = Date.now();
    if (isFolding || !foldOldFields(listedServants(servantsFile.store.get()) ?? [], now)) return;
    isFolding = true;
    // What can't be written now is folded with the next change.
    await changeServants((entries) => foldOldFields(entries, now) ?? entries).catch(
      () => undefined,
    );
    isFolding = false;
  };
  const follow = () => {
    servantNames.set(getServants().map(({ name }) => name));
    void fold();
  };
  const stop = servantsFile.store.subscribe(follow);
  follow();
  return () => {
    stop();
    servantNames.set([]);
  };
}
