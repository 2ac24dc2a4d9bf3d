import { localGet, localPut } from '~/base/device-database';
import { onPageHide } from '~/base/page-life';
import { byCodeUnit } from '~/base/sorting';

import { openSession, vaultState, type VaultSession } from '../session';

const recordKey = (vaultKey: string): string => `files:${vaultKey}`;

/** The files that the last visit saw: shown until the vault itself was read. */
export async function rememberedFileList(session: VaultSession): Promise<readonly string[]> {
  const saved = await localGet(recordKey(session.key));
  return Array.isArray(saved) ? saved.filter((path) => typeof path === 'string') : [];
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

/** Shows a list read from the vault itself. Nothing happens when the session was left meanwhile. */
export function showFileList(session: VaultSession, files: readonly string[]): void {
  if (!session.isOpen) return;
  vaultState.set((state) => ({ ...state, phase: 'ready', files, listed: true }));
  rememberFileList(session);
}

/** Reads the list anew and shows it. */
export async function relistVault(session = openSession()): Promise<readonly string[]> {
  const files = await session.vault.list();
  showFileList(session, files);
  return files;
}

/** Takes paths out of the shown list and puts others in; an unchanged list stays the same array. */
export function changeFileList(
  session: VaultSession,
  { add = [], remove = [] }: { add?: Iterable<string>; remove?: Iterable<string> },
): void {
  if (!session.isOpen) return;
  const { files } = vaultState.get();
  const known = new Set(files);
  const gone = new Set(remove);
  const added = new Set<string>();
  for (const path of add) {
    gone.delete(path);
    if (!known.has(path)) added.add(path);
  }
  if (added.size === 0 && !files.some((path) => gone.has(path))) return;
  const next = [...files.filter((path) => !gone.has(path)), ...added].sort(byCodeUnit);
  vaultState.set((state) => ({ ...state, files: next }));
  rememberFileList(session);
}
