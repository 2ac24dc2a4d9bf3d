import { isSecondaryWindow } from '~/base/desktop-door';
import { createStore } from '~/base/store';
import { folderOf } from '~/grammar/vault-paths';
import { isPhoneLayout } from '~/ui/phone-width';

import { shellStore } from './shell-state';
import { shownSides } from './shown-sides';

interface TreeState {
  /** The folders that are shown open. Some may no longer exist. */
  readonly open: readonly string[];
  /** The scroll or folder whose row is a rename field. */
  readonly renaming: string | null;
}

/** What the file tree shows. */
export const treeState = createStore<TreeState>({ open: [], renaming: null });

/** Opens all folders that hold the path; a folder itself opens by a path inside it. */
export function revealInTree(path: string): void {
  const { open } = treeState.get();
  const shut: string[] = [];
  for (let folder = folderOf(path); folder !== ''; folder = folderOf(folder)) {
    if (!open.includes(folder)) shut.push(folder);
  }
  if (shut.length > 0) treeState.set((state) => ({ ...state, open: [...open, ...shut] }));
}

/**
 * Shows the path in the tree with a field for its new name. Where nobody would see the field, the path
 * keeps its name for now.
 */
export function renameInTree(path: string): void {
  revealInTree(path);
  if (isTreeShown()) treeState.set((state) => ({ ...state, renaming: path }));
}

function isTreeShown(): boolean {
  if (isSecondaryWindow()) return false;
  // A phone brings the tree forward for it.
  const shell = shellStore.get();
  return isPhoneLayout() || (shell.stage === 'scroll' && shownSides(shell).left);
}
