import { treeState } from '~/workspace/tree-state';

export const toggleFolder = (path: string): void =>
  treeState.set((tree) => ({
    ...tree,
    open: tree.open.includes(path)
      ? tree.open.filter((folder) => folder !== path)
      : [...tree.open, path],
  }));

/** A folder that moved stays as open as it was, and so do those inside it. */
export function moveOpenFolder(from: string, to: string): void {
  const moved = (path: string) =>
    path === from || path.startsWith(`${from}/`) ? to + path.slice(from.length) : path;
  treeState.set((tree) => ({ ...tree, open: tree.open.map(moved) }));
}
