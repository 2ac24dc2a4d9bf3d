import { fieldsOf, textsOf } from '~/base/fields';
import { createStore } from '~/base/store';
import { legacyPath, paraRoots } from '~/grammar/places';
import { pathsBelow } from '~/grammar/vault-paths';

import { currentSession, vaultState, type VaultSession } from '../session';

interface EmptyFolders {
  /** The vault's key → its folders that hold no listed file. */
  readonly byVault: Readonly<Record<string, readonly string[]>>;
}

/** Folders live in their files; those without any are remembered on this device. */
const emptyFolders = createStore<EmptyFolders>(
  { byVault: {} },
  { key: 'vesk-scroll-empty-folders-v1', restore },
);

function restore(saved: unknown): EmptyFolders {
  const lists = Object.entries(fieldsOf(fieldsOf(saved).byVault));
  return { byVault: Object.fromEntries(lists.map(([key, folders]) => [key, textsOf(folders)])) };
}

const none: readonly string[] = [];

const foldersOf = (key: string): readonly string[] => {
  const { byVault } = emptyFolders.get();
  return (Object.hasOwn(byVault, key) && byVault[key]) || none;
};

/** The open vault's folders that hold no file. */
export const listEmptyFolders = (): readonly string[] => foldersOf(vaultState.get().key);

/** The same for screens. */
export function useEmptyFolders(): readonly string[] {
  const key = vaultState.use((state) => state.key);
  return emptyFolders.use(() => foldersOf(key));
}

/** Changes the list of a vault. */
export function changeEmptyFolders(
  { key }: Pick<VaultSession, 'key'>,
  change: (folders: readonly string[]) => readonly string[],
): void {
  const folders = foldersOf(key);
  const next = change(folders);
  if (next.length === folders.length && next.every((folder, i) => folder === folders[i])) return;
  emptyFolders.set(({ byVault }) => ({ byVault: { ...byVault, [key]: next } }));
}

/** A folder leaves the list when a file lies below it; the vault's own four come back without one. */
export function startEmptyFolders(): () => void {
  let session: VaultSession | null = null;
  let checked: readonly string[] = none;
  const follow = () => {
    const { phase, files } = vaultState.get();
    const current = currentSession();
    if (phase !== 'ready' || !current || (current === session && files === checked)) return;
    // Old names come from old visits. What the user calls a folder now is left as it is.
    const nameOf = current === session ? (folder: string) => folder : legacyPath;
    session = current;
    checked = files;
    const isEmpty = (folder: string) => pathsBelow(files, folder).length === 0;
    changeEmptyFolders(current, (folders) =>
      [...new Set([...folders.map(nameOf), ...paraRoots])].filter(isEmpty),
    );
  };
  follow();
  return vaultState.subscribe(follow);
}
