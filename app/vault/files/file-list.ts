import { localGet, localPut } from '~/base/device-database';
import { onPageHide } from '~/base/page-life';
import { byCodeUnit, placeIn } from '~/base/sorting';
import { isListedPath } from '~/grammar/vault-files';

import { openSession, vaultState, type VaultSession } from '../session';

const recordKey = (vaultKey: string): string => `files:${vaultKey}`;

/** The files that the last visit saw: shown until the vault itself was read. */
export async function rememberedFileList(session: VaultSession): Promise<readonly string[]> {
  const saved = await localGet(recordKey(session.key));
  const paths: unknown[] = Array.isArray(saved) ? saved : [];
  return paths.filter((path) => typeof path === 'string').sort(byCodeUnit);
}

let saving: { readonly key: string; readonly timer: ReturnType<typeof setTimeout> } | null = null;
let stopListening: (() => void) | null = null;

function saveNow(): void {
  if (!saving) return;
  clearTimeout(saving.timer);
  const { key } = saving;
  saving = null;
  stopListening?.();
  stopListening = null;
  const { files, key: openKey } = vaultState.get();
  // What can't be remembered is only slower at the next visit.
  if (openKey === key) localPut(recordKey(key), files).catch(() => undefined);
}

/** The list is written once after a burst of changes, and at once before the page may end. */
export function rememberFileList(session: VaultSession): void {
  if (saving) clearTimeout(saving.timer);
  saving = { key: session.key, timer: setTimeout(saveNow, 500) };
  stopListening ??= onPageHide(saveNow);
}

/** Writes a list that still waits to be remembered; called before a vault is left. */
export const flushFileList = saveNow;

// What the application itself adds and removes while the vault is being listed: the answer may be
// older than that.
const listings = new Set<Map<string, boolean>>();

/** Reads the list anew from the vault, without showing it. */
export async function readFileList(session: VaultSession): Promise<readonly string[]> {
  const meanwhile = new Map<string, boolean>();
  listings.add(meanwhile);
  try {
    const files = await session.vault.list();
    const added = [...meanwhile.keys()].filter((path) => meanwhile.get(path));
    // Places in the list are looked up by its order, so that no shell's word is taken for it.
    return [...files.filter((path) => !meanwhile.has(path)), ...added].sort(byCodeUnit);
  } finally {
    listings.delete(meanwhile);
  }
}

/** Shows a list read from the vault itself. Nothing happens when the session was left meanwhile. */
export function showFileList(session: VaultSession, files: readonly string[]): void {
  if (!session.isOpen) return;
  const { files: shown, listed } = vaultState.get();
  const same = files.length === shown.length && files.every((path, index) => path === shown[index]);
  if (same && listed) return;
  vaultState.set((state) => ({
    ...state,
    phase: 'ready',
    files: same ? shown : files,
    listed: true,
  }));
  rememberFileList(session);
}

/** Reads the list anew and shows it. */
export async function relistVault(session = openSession()): Promise<readonly string[]> {
  const files = await readFileList(session);
  showFileList(session, files);
  return files;
}

/** Whether the open vault's list names exactly this file. */
export function isListed(path: string): boolean {
  const { files } = vaultState.get();
  return files[placeIn(files, path)] === path;
}

/** Takes paths out of the shown list and puts others in; an unchanged list stays the same array. */
export function changeFileList(
  session: VaultSession,
  { add = [], remove = [] }: { add?: Iterable<string>; remove?: Iterable<string> },
): void {
  if (!session.isOpen) return;
  const changes = new Map<string, boolean>();
  for (const path of remove) changes.set(path, false);
  for (const path of add) if (isListedPath(path)) changes.set(path, true);
  for (const meanwhile of listings) {
    for (const [path, exists] of changes) meanwhile.set(path, exists);
  }
  const differing = [...changes].filter(([path, exists]) => isListed(path) !== exists);
  if (differing.length === 0) return;
  const { files } = vaultState.get();
  const added = differing.flatMap(([path, exists]) => (exists ? path : []));
  const kept =
    added.length === differing.length ? files : files.filter((path) => changes.get(path) !== false);
  const next = [...kept, ...added].sort(byCodeUnit);
  vaultState.set((state) => ({ ...state, files: next }));
  rememberFileList(session);
}
