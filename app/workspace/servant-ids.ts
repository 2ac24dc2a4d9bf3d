import { appLog } from '~/base/app-log';
import { decodeUtf8 } from '~/base/bytes';
import { fieldsOf, isRecord } from '~/base/fields';
import { fnv1a } from '~/base/seeded-draws';
import { onPreOpen, type PreOpenView } from '~/vault/changes';
import { encodeJson } from '~/vault/files/json-file';

/** The file that holds the servants: they travel with the vault. */
export const servantsPath = '.vesk/settings/vesk-servants-v1.json';

/** The servants in what that file holds, unchecked; null where there is no list. */
export function listedServants(file: unknown): readonly unknown[] | null {
  const { v } = fieldsOf(fieldsOf(file).data);
  try {
    const list: unknown = typeof v === 'string' ? JSON.parse(v) : v;
    return Array.isArray(list) ? list : null;
  } catch {
    return null;
  }
}

const firstId = 'servant_iurgeg';
/** What the first servant was called in older versions: everything that is kept for it bears the name. */
const oldestId = 'servant_zero';
const olderId = 'servant_first';

const deviceMark = 'vesk-servant-id-moved';
const olderDeviceMark = `${deviceMark}:`;
const vaultMark = (key: string) => `${deviceMark}-v2:${key}`;

/**
 * Moves what is kept for the first servant to its present id: on this device at once, in each vault
 * before it opens. Comes before anything of the servants' is read from the device.
 */
export function moveServantIds(): () => void {
  try {
    moveOnDevice();
  } catch {
    // A storage that can't be read or written has nothing to move.
  }
  return onPreOpen(moveInVault);
}

const holdsAny = (text: string, ids: readonly string[]) => ids.some((id) => text.includes(id));

const renamed = (text: string, ids: readonly string[]) =>
  ids.reduce((result, id) => result.replaceAll(id, firstId), text);

/** The same JSON with the present id in texts and names. What already stands under that name wins. */
function renamedJson(value: unknown, ids: readonly string[]): unknown {
  if (typeof value === 'string') return renamed(value, ids);
  if (Array.isArray(value)) return value.map((item) => renamedJson(item, ids));
  if (!isRecord(value)) return value;
  const entries = Object.entries(value).flatMap(([name, inner]) => {
    const next = renamed(name, ids);
    const isTaken = next !== name && Object.hasOwn(value, next);
    return isTaken ? [] : [[next, renamedJson(inner, ids)]];
  });
  return Object.fromEntries(entries);
}

function moveOnDevice(): void {
  const keys = Array.from({ length: localStorage.length }, (_, index) => localStorage.key(index));
  const names = keys.filter((key) => key !== null);
  const olderMarks = names.filter((key) => key.startsWith(olderDeviceMark));
  const ids = olderMarks.length > 0 ? [oldestId, olderId] : [oldestId];
  let count = 0;
  for (const key of names) {
    if (key.startsWith(deviceMark)) continue;
    const value = localStorage.getItem(key) ?? '';
    const nextKey = renamed(key, ids);
    if (nextKey === key && !holdsAny(value, ids)) continue;
    if (nextKey === key || localStorage.getItem(nextKey) === null) {
      localStorage.setItem(nextKey, renamedValue(value, ids));
    }
    if (nextKey !== key) localStorage.removeItem(key);
    count++;
  }
  for (const key of olderMarks) localStorage.removeItem(key);
  if (count > 0) {
    appLog('info', '서번트', `첫 서번트의 id 를 옮겼다 — 이 기기의 저장 ${count}개`);
  }
}

function renamedValue(value: string, ids: readonly string[]): string {
  if (!holdsAny(value, ids)) return value;
  try {
    return JSON.stringify(renamedJson(JSON.parse(value), ids));
  } catch {
    return renamed(value, ids);
  }
}

async function moveInVault(view: PreOpenView): Promise<void> {
  const bytes = await view.read(servantsPath);
  const text = bytes ? decodeUtf8(bytes).text : '';
  const ids = isOlderCopy(text) ? [oldestId, olderId] : [oldestId];
  if (wasMoved(view.key) && !holdsAny(text, ids)) return;
  const paths = new Set(await view.list());
  const kept = [...paths].filter((path) => /^\.vesk\/(?:data|settings)\//.test(path));
  // The servants come last: as long as they have the old id, an interrupted move is taken up again.
  const inOrder = [...kept.filter((path) => path !== servantsPath), servantsPath];
  let count = 0;
  for (const path of inOrder) if (await moveFile(view, path, paths, ids)) count++;
  try {
    localStorage.setItem(vaultMark(view.key), '1');
  } catch {
    // The next opening looks again.
  }
  if (count > 0) appLog('info', '서번트', `첫 서번트의 id 를 옮겼다 — 볼트 파일 ${count}개`);
}

function wasMoved(vaultKey: string): boolean {
  try {
    return localStorage.getItem(vaultMark(vaultKey)) === '1';
  } catch {
    return false;
  }
}

/** Whether the servant with the older id is a copy of the oldest one, and no new vault's first. */
function isOlderCopy(text: string): boolean {
  if (!text.includes(olderId)) return false;
  const isCopy = (servant: unknown) => {
    const { id, seed } = fieldsOf(servant);
    return id === olderId && seed === fnv1a(oldestId);
  };
  return listedServants(parsed(text))?.some(isCopy) ?? false;
}

/** Answers whether there was anything to move. */
async function moveFile(
  view: PreOpenView,
  path: string,
  paths: ReadonlySet<string>,
  ids: readonly string[],
): Promise<boolean> {
  const nextPath = renamed(path, ids);
  if (nextPath === path && !path.endsWith('.json')) return false;
  const bytes = await view.read(path);
  if (!bytes) return false;
  const rewritten = path.endsWith('.json') ? rewrittenJson(path, bytes, ids) : null;
  if (nextPath !== path) {
    if (!paths.has(nextPath)) await view.write(nextPath, rewritten ?? bytes, null);
    await view.remove(path, await view.digest(bytes));
    view.touched([path, nextPath]);
    return true;
  }
  if (!rewritten) return false;
  await view.write(path, rewritten, await view.digest(bytes));
  view.touched([path]);
  return true;
}

function rewrittenJson(path: string, bytes: Uint8Array, ids: readonly string[]): Uint8Array | null {
  const { text, damaged } = decodeUtf8(bytes);
  const json = damaged || !holdsAny(text, ids) ? undefined : parsed(text);
  if (json === undefined) return null;
  return encodeJson(renamedJson(path === servantsPath ? withSeed(json) : json, ids));
}

/** Keeps the seed of the oldest first servant, which was drawn from its id. */
function withSeed(file: unknown): unknown {
  const servants = listedServants(file);
  if (!servants) return file;
  const seeded = servants.map((servant) =>
    isRecord(servant) && servant.id === oldestId && typeof servant.seed !== 'number'
      ? { ...servant, seed: fnv1a(oldestId) }
      : servant,
  );
  const data = fieldsOf(fieldsOf(file).data);
  const v = typeof data.v === 'string' ? JSON.stringify(seeded) : seeded;
  return { ...fieldsOf(file), data: { ...data, v } };
}

/** Undefined for a text that is no JSON. */
function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
