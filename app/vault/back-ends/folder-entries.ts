import type { FolderEntry } from '~/grammar/vault-files';

import { isNamed } from './folder-files';

type Folder = FileSystemDirectoryHandle;

/** A folder that vanishes meanwhile has no entries. Who knows what one holds that is the system's alone. */
export async function readFolder(folder: Folder): Promise<FolderEntry<Folder>[]> {
  const entries: FolderEntry<Folder>[] = [];
  try {
    for await (const [name, entry] of folder.entries()) {
      entries.push({ name, folder: entry instanceof FileSystemDirectoryHandle ? entry : null });
    }
    return entries;
  } catch (error) {
    if (isNamed(error, 'NotFoundError')) return [];
    if (isNamed(error, 'NoModificationAllowedError')) {
      return [{ name: '', folder: null, isForeign: true }];
    }
    throw error;
  }
}
