import { createFolder, createScroll } from '~/vault/scrolls/scroll-actions';

import { openScroll } from './tabs/tabs';
import { renameInTree } from './tree-state';

/** Makes an empty scroll, opens it in a new tab and lets the user name it in the tree. */
export async function newScroll(folder = ''): Promise<void> {
  const path = await createScroll(folder);
  openScroll(path, undefined, { newTab: true });
  renameInTree(path);
}

/** Makes an empty folder and lets the user name it in the tree. */
export function newFolderInTree(folder = ''): void {
  renameInTree(createFolder(folder));
}
