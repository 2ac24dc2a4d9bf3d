import { watch, type FSWatcher } from 'node:fs';
import { lstat, readdir } from 'node:fs/promises';
import { join } from 'node:path';

import { isListedFile, isListedFolder } from '~/grammar/vault-files';
import { fileNameOf, folderOf, joinPath } from '~/grammar/vault-paths';

import { hasCode } from '../whole-file';

interface WatchedFolder {
  readonly watcher: FSWatcher;
  /** Tells the folder from another one that has taken its name. */
  readonly inode: number;
  /** The listed files in it: when the folder goes, nobody says which ones went with it. */
  readonly files: Set<string>;
}

/** Programs often touch a file several times in a row. */
const pause = 100;

/**
 * Tells which listed files below a folder change. Each folder has a watcher of its own: one for the
 * whole tree hears nothing more of a file that was replaced. Resolves to the way to stop.
 */
export async function watchFolder(
  root: string,
  changed: (paths: readonly string[]) => void,
): Promise<() => void> {
  const folders = new Map<string, WatchedFolder>();
  let touched = new Set<string>();
  let timer: NodeJS.Timeout | undefined;
  let stopped = false;
  let refused = false;

  const touch = (path: string) => {
    touched.add(path);
    timer ??= setTimeout(() => void settle(), pause);
  };

  /** Watches a folder and those in it, and answers the listed files below that are new. */
  const enter = async (path: string): Promise<string[]> => {
    const place = join(root, path);
    const { ino: inode } = await lstat(place);
    const known = folders.get(path);
    if (stopped || known?.inode === inode) return [];
    const left = known ? leave(path) : [];
    const files = new Set<string>();
    const watcher = watch(place, (_event, name) => {
      if (name !== null) touch(joinPath(path, name));
      else for (const file of files) touch(file);
    });
    // The folder is gone, and the one around it tells.
    watcher.on('error', () => watcher.close());
    folders.set(path, { watcher, inode, files });

    const inner: Promise<string[]>[] = [];
    for (const entry of await readdir(place, { withFileTypes: true })) {
      const below = joinPath(path, entry.name);
      if (entry.isFile() && isListedFile(below)) files.add(below);
      if (entry.isDirectory() && isListedFolder(path, entry.name)) inner.push(tryToEnter(below));
    }
    return [...left, ...files, ...(await Promise.all(inner)).flat()];
  };

  /** A folder may vanish meanwhile, or the system may refuse to watch so many. The others still count. */
  const tryToEnter = (path: string): Promise<string[]> =>
    enter(path).catch((error: unknown) => {
      if (hasCode(error, 'ENOSPC', 'EMFILE') && !refused) {
        refused = true;
        console.warn('This system watches no more folders: some changes by others go unseen.');
      }
      return [];
    });

  /** Stops watching a folder and those in it, and answers the files that were there. */
  const leave = (path: string): string[] => {
    const left: string[] = [];
    for (const [folder, { watcher, files }] of folders) {
      if (folder !== path && !folder.startsWith(`${path}/`)) continue;
      watcher.close();
      folders.delete(folder);
      left.push(...files);
    }
    return left;
  };

  const look = async (path: string): Promise<readonly string[]> => {
    const found = await lstat(join(root, path)).catch(() => null);
    const parent = folderOf(path);
    if (found?.isDirectory()) {
      return isListedFolder(parent, fileNameOf(path)) ? tryToEnter(path) : [];
    }
    const left = leave(path);
    if (!isListedFile(path)) return left;
    if (found) folders.get(parent)?.files.add(path);
    else folders.get(parent)?.files.delete(path);
    return [...left, path];
  };

  const settle = async () => {
    const paths = touched;
    touched = new Set();
    const all = (await Promise.all([...paths].map(look))).flat();
    if (all.length > 0 && !stopped) changed([...new Set(all)]);
    timer = touched.size > 0 && !stopped ? setTimeout(() => void settle(), pause) : undefined;
  };

  const stop = () => {
    stopped = true;
    clearTimeout(timer);
    for (const { watcher } of folders.values()) watcher.close();
    folders.clear();
  };
  try {
    await enter('');
  } catch (error) {
    stop();
    throw error;
  }
  return stop;
}
