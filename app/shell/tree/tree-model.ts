import { byKorean } from '~/base/sorting';
import { paraRoots } from '~/grammar/places';
import { isIndexable, scrollTitle } from '~/grammar/scroll-names';
import { fileNameOf, folderOf } from '~/grammar/vault-paths';
import type { DropZone } from '~/ui/list-drag';
import { applyUserOrder, type ScrollOrder } from '~/vault/scrolls/scroll-order';

export interface TreeFolder {
  readonly name: string;
  /** '' for the vault's root. */
  readonly path: string;
  readonly folders: ReadonlyMap<string, TreeFolder>;
  readonly files: readonly string[];
  /** How many scrolls lie in the folder and below it. */
  readonly count: number;
}

interface TreeScroll {
  readonly path: string;
  readonly title: string;
}

/** What can be dragged, and what it can be dropped on. */
export interface TreeItem {
  readonly path: string;
  readonly kind: 'folder' | 'file' | 'root';
}

/** One line of the tree as it is drawn, from top to bottom. */
export interface TreeRow extends TreeItem {
  readonly kind: 'folder' | 'file';
  readonly title: string;
  readonly depth: number;
  /** Only folders are open or shut. */
  readonly open?: boolean;
  readonly count?: number;
  /** The place among the rows of the same folder, from 1, and how many those are. */
  readonly place: number;
  readonly siblings: number;
}

interface GrowingFolder extends TreeFolder {
  readonly folders: Map<string, GrowingFolder>;
  readonly files: string[];
  count: number;
}

const newFolder = (path: string): GrowingFolder => ({
  name: fileNameOf(path),
  path,
  folders: new Map(),
  files: [],
  count: 0,
});

/** The folders and scrolls of a vault. Pictures and data files are not part of it. */
export function buildTree(files: readonly string[], emptyFolders: readonly string[]): TreeFolder {
  const byPath = new Map([['', newFolder('')]]);
  const folderAt = (path: string): GrowingFolder => {
    const known = byPath.get(path);
    if (known) return known;
    const folder = newFolder(path);
    byPath.set(path, folder);
    folderAt(folderOf(path)).folders.set(folder.name, folder);
    return folder;
  };
  const root = folderAt('');
  let folder = root;
  for (const path of files) {
    if (!isIndexable(path)) continue;
    // In the vault's list the scrolls of a folder follow each other.
    if (folder.path !== folderOf(path)) folder = folderAt(folderOf(path));
    folder.files.push(path);
  }
  for (const path of emptyFolders) folderAt(path);
  countScrolls(root);
  return root;
}

function countScrolls(folder: GrowingFolder): number {
  folder.count = folder.files.length;
  for (const inner of folder.folders.values()) folder.count += countScrolls(inner);
  return folder.count;
}

const byTitle = new Intl.Collator('ko', { numeric: true });
const rootNames: readonly string[] = paraRoots;

/** The vault's own folders stand first at the root, the others follow by name. */
function compareFolders(a: TreeFolder, b: TreeFolder): number {
  const place = ({ name, path }: TreeFolder) => {
    const index = name === path ? rootNames.indexOf(name) : -1;
    return index < 0 ? rootNames.length : index;
  };
  return place(a) - place(b) || byKorean(a.name, b.name);
}

interface SortedFolder {
  readonly folders: readonly TreeFolder[];
  readonly files: readonly TreeScroll[];
}

const sorted = new WeakMap<TreeFolder, SortedFolder & { readonly order: ScrollOrder }>();

/** What a folder holds, in the order in which the user sees it. */
export function sortTree(folder: TreeFolder, order: ScrollOrder): SortedFolder {
  const known = sorted.get(folder);
  if (known?.order === order) return known;
  const folders = [...folder.folders.values()].sort(compareFolders);
  const files = folder.files
    .map((path) => ({ path, title: scrollTitle(path) }))
    .sort((a, b) => byTitle.compare(a.title, b.title));
  const result = {
    order,
    folders: applyUserOrder(order, folder.path, folders, folderEntry),
    files: applyUserOrder(order, folder.path, files, scrollEntry),
  };
  sorted.set(folder, result);
  return result;
}

/** How a folder or a scroll is named in the user's order of the folder that holds it. */
export const folderEntry = ({ path }: { readonly path: string }): string => `${fileNameOf(path)}/`;
export const scrollEntry = ({ path }: { readonly path: string }): string => fileNameOf(path);

/** The lines that the tree shows while these folders are open. */
export function visibleRows(
  root: TreeFolder,
  order: ScrollOrder,
  openFolders: ReadonlySet<string>,
): readonly TreeRow[] {
  const rows: TreeRow[] = [];
  const add = (folder: TreeFolder, depth: number) => {
    const { folders, files } = sortTree(folder, order);
    const siblings = folders.length + files.length;
    let place = 0;
    for (const inner of folders) {
      const { path, name, count } = inner;
      const open = openFolders.has(path);
      rows.push({
        path,
        kind: 'folder',
        title: name,
        depth,
        open,
        count,
        place: ++place,
        siblings,
      });
      if (open) add(inner, depth + 1);
    }
    for (const { path, title } of files) {
      rows.push({ path, kind: 'file', title, depth, place: ++place, siblings });
    }
  };
  add(root, 0);
  return rows;
}

/** The folder at a path, or nothing. */
export function folderIn(root: TreeFolder, path: string): TreeFolder | undefined {
  if (path === '') return root;
  return path
    .split('/')
    .reduce<TreeFolder | undefined>((folder, name) => folder?.folders.get(name), root);
}

/** Where on a target a dragged folder or scroll may be dropped. */
export function dropZones(dragged: TreeItem, target: TreeItem): readonly DropZone[] {
  if (target.kind === 'root') return ['into'];
  if (dragged.kind === 'file') {
    if (target.kind === 'folder') return ['into'];
    return target.path === dragged.path ? [] : ['before', 'after'];
  }
  const inside = target.path === dragged.path || target.path.startsWith(`${dragged.path}/`);
  return inside || target.kind === 'file' ? [] : ['before', 'after', 'into'];
}
