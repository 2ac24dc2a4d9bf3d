import { folderOf } from '~/grammar/vault-paths';
import type { DropZone } from '~/ui/list-drag';
import { moveFolderInto, moveScrollInto } from '~/vault/scrolls/scroll-actions';
import { reorderEntries, type ScrollOrder } from '~/vault/scrolls/scroll-order';
import { revealInTree } from '~/workspace/tree-state';

import { moveOpenFolder } from './open-folders';
import {
  folderEntry,
  folderIn,
  scrollEntry,
  sortTree,
  type TreeFolder,
  type TreeItem,
} from './tree-model';

export interface ShownTree {
  readonly root: TreeFolder;
  readonly order: ScrollOrder;
}

/**
 * Puts a dragged folder or scroll where it was dropped: into a folder, or before or after a
 * neighbour, whose folder it then joins.
 */
export async function dropTreeItem(
  item: TreeItem,
  target: TreeItem,
  zone: DropZone,
  tree: ShownTree,
): Promise<void> {
  const destination = zone === 'into' ? target.path : folderOf(target.path);
  const neighbours = entriesIn(tree, destination, item.kind);
  const path = await moveInto(item, destination);
  if (zone === 'into') {
    if (destination !== '') revealInTree(path);
    return;
  }
  const entryOf = item.kind === 'folder' ? folderEntry : scrollEntry;
  await reorderEntries(destination, neighbours, entryOf({ path }), entryOf(target), zone);
}

function entriesIn({ root, order }: ShownTree, path: string, kind: TreeItem['kind']): string[] {
  const folder = folderIn(root, path);
  if (!folder) return [];
  const { folders, files } = sortTree(folder, order);
  return kind === 'folder' ? folders.map(folderEntry) : files.map(scrollEntry);
}

async function moveInto({ path, kind }: TreeItem, destination: string): Promise<string> {
  if (folderOf(path) === destination) return path;
  if (kind === 'file') return moveScrollInto(path, destination);
  const moved = await moveFolderInto(path, destination);
  moveOpenFolder(path, moved);
  return moved;
}
