import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';

import type { BrowserContext, Page } from '@playwright/test';

/**
 * A folder that the user has. What is written and read here is another program's work: the application
 * is not told.
 */
export interface Folder {
  readonly name: string;
  write(path: string, text: string): Promise<void>;
  /** The text of a file, or nothing when there is none. */
  read(path: string): Promise<string | undefined>;
  remove(path: string): Promise<void>;
  /** Makes this the folder that the user picks when they are asked for one. */
  choose(): Promise<void>;
}

/** A folder on the disk. The desktop shell's folder dialog answers with what `choice` holds. */
export function diskFolder(home: string, name: string, choice: string): Folder {
  const root = join(home, name);
  return {
    name,
    async write(path, text) {
      const place = join(root, path);
      await mkdir(dirname(place), { recursive: true });
      await writeFile(place, text);
    },
    read: (path) =>
      readFile(join(root, path), 'utf8').catch((error: NodeJS.ErrnoException) => {
        if (error.code === 'ENOENT') return undefined;
        throw error;
      }),
    remove: (path) => rm(join(root, path)),
    async choose() {
      await mkdir(root, { recursive: true });
      await writeFile(choice, root);
    },
  };
}

declare global {
  /** The name of the folder that the browser's picker returns. */
  var pickedFolder: string | undefined;
}

/**
 * A folder in the browser's own storage, which behaves like one on the disk. Headless browsers refuse
 * the real folder picker, so `replaceFolderPicker` puts one in its place.
 */
export function browserFolder(page: Page, name: string): Folder {
  return {
    name,
    write: (path, text) =>
      page.evaluate(
        async ([folder, filePath, content]) => {
          const names = [folder, ...filePath.split('/')];
          const fileName = names.pop() ?? '';
          let place = await navigator.storage.getDirectory();
          for (const each of names) place = await place.getDirectoryHandle(each, { create: true });
          const file = await place.getFileHandle(fileName, { create: true });
          const writer = await file.createWritable();
          await writer.write(content);
          await writer.close();
        },
        [name, path, text] as const,
      ),
    read: (path) =>
      page.evaluate(
        async ([folder, filePath]) => {
          const names = [folder, ...filePath.split('/')];
          const fileName = names.pop() ?? '';
          for (;;) {
            try {
              let place = await navigator.storage.getDirectory();
              for (const each of names) place = await place.getDirectoryHandle(each);
              return await (await (await place.getFileHandle(fileName)).getFile()).text();
            } catch (error) {
              const { name: reason } = error instanceof DOMException ? error : { name: '' };
              if (reason === 'NotFoundError') return undefined;
              // The application wrote it at this moment.
              if (reason !== 'NotReadableError') throw error;
            }
          }
        },
        [name, path] as const,
      ),
    remove: (path) =>
      page.evaluate(
        async ([folder, filePath]) => {
          const names = [folder, ...filePath.split('/')];
          const fileName = names.pop() ?? '';
          let place = await navigator.storage.getDirectory();
          for (const each of names) place = await place.getDirectoryHandle(each);
          await place.removeEntry(fileName);
        },
        [name, path] as const,
      ),
    choose: () => page.evaluate((picked) => void (globalThis.pickedFolder = picked), name),
  };
}

export async function replaceFolderPicker(context: BrowserContext): Promise<void> {
  await context.addInitScript(() => {
    const showDirectoryPicker = async () => {
      if (!globalThis.pickedFolder) throw new DOMException('Nothing was picked.', 'AbortError');
      const storage = await navigator.storage.getDirectory();
      return storage.getDirectoryHandle(globalThis.pickedFolder, { create: true });
    };
    Object.assign(window, { showDirectoryPicker });
  });
}
