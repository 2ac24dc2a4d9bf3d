import { isRefusedName } from '~/base/error-text';
import { mostFileBytes, tooLargeToRead } from '~/base/file-limit';
import { fileNameOf, folderOf } from '~/grammar/vault-paths';

type Folder = FileSystemDirectoryHandle;

/**
 * Finds what lies in a folder, and keeps the way to it: thousands of files are asked for in a row, and
 * most of them share their folder. A handle stands for a path, so that it stays right when another
 * folder takes the place of this one.
 */
export class FolderFiles {
  readonly #folders: Map<string, Promise<Folder>>;

  constructor(root: Folder) {
    this.#folders = new Map([['', Promise.resolve(root)]]);
  }

  findFolder(path: string): Promise<Folder> {
    const known = this.#folders.get(path);
    if (known) return known;
    const found = this.findFolder(folderOf(path)).then((parent) =>
      parent.getDirectoryHandle(fileNameOf(path)),
    );
    this.#folders.set(path, found);
    found.catch(() => this.#folders.delete(path));
    return found;
  }

  async findFile(path: string): Promise<FileSystemFileHandle> {
    return (await this.findFolder(folderOf(path))).getFileHandle(fileNameOf(path));
  }

  /** The file as it is now: it can't be read any more once somebody changes it. */
  async open(path: string): Promise<File> {
    return (await this.findFile(path)).getFile();
  }
}

/** Fails for a file that is too large for a vault. */
export async function bytesOf(file: File, path: string): Promise<Uint8Array> {
  if (file.size > mostFileBytes) throw new Error(tooLargeToRead(path));
  return new Uint8Array(await file.arrayBuffer());
}

/** Nothing instead of a failure when a file, or a folder on the way to it, doesn't exist or never can. */
export async function orNothing<Found>(search: Promise<Found>): Promise<Found | null> {
  try {
    return await search;
  } catch (error) {
    if (isNamed(error, 'NotFoundError') || isRefusedName(error)) return null;
    throw error;
  }
}

export const isNamed = (error: unknown, name: string) =>
  error instanceof DOMException && error.name === name;
