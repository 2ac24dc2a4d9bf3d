import { createFolder, createScroll } from '~/vault/scrolls/scroll-actions';

import { openScroll } from './tabs/tabs';
import { renameInTree } from './tree-state';

let isMaking = false;

/** Makes an empty scroll, opens it in a new tab and lets the user name it in the tree. A double click makes one. */
export async function newScroll(folder = ''): Promise<void> {
  if (isMaking) return;
  isMaking = true;
  try {
    const path = await createScroll(folder);
    openScroll(path, undefined, { newTab: true });
    renameInTree(path);
  } finally {
    isMaking = false;
  }
}

/** Makes an empty folder and lets the user name it in the tree. */
export function newFolderInTree(folder = ''): void {
  renameInTree(createFolder(folder));
}
