import { lstat, stat } from 'node:fs/promises';
import { join } from 'node:path';

import { isWithin, movedPath } from '~/grammar/vault-paths';

/** So many files of a vault are enough to know it by. */
const sampleSize = 200;

/**
 * Tells a vault's folder from another one in its place: an unplugged stick can leave an empty folder there,
 * or make room for another stick.
 */
export class FolderMark {
  readonly #place: string;
  #numbers: string;
  /** What was in the vault last, as far as this computer saw it. */
  #files = new Set<string>();

  private constructor(place: string, numbers: string) {
    this.#place = place;
    this.#numbers = numbers;
  }

  /** Fails when nothing stands there. */
  static async of(place: string): Promise<FolderMark> {
    return new FolderMark(place, await numbersOf(place));
  }

  /** Whether the same folder still stands in its place. */
  async isHere(): Promise<boolean> {
    const numbers = await numbersOf(this.#place).catch(() => null);
    // Memory sticks and network drives number their folders anew, even while they are in use.
    if (numbers !== null && (numbers === this.#numbers || (await this.#holdsMostFiles()))) {
      this.#numbers = numbers;
      return true;
    }
    // Two sticks can have the same numbers. Once it was away, only its files tell it from others.
    if (this.#files.size > 0) this.#numbers = '';
    return false;
  }

  /** These files were found in the vault. Its own data has the same names in every one. */
  setFiles(paths: readonly string[]): void {
    this.#files = new Set(paths.filter((path) => !isWithin(path, '.vesk')));
  }

  addFile(path: string): void {
    if (!isWithin(path, '.vesk')) this.#files.add(path);
  }

  removeFile(path: string): void {
    this.#files.delete(path);
  }

  moveFolder(from: string, to: string): void {
    this.#files = new Set([...this.#files].map((path) => movedPath(path, from, to)));
  }

  async #holdsMostFiles(): Promise<boolean> {
    const step = Math.ceil(this.#files.size / sampleSize);
    const sample = [...this.#files].filter((_, index) => index % step === 0);
    const found = await Promise.all(
      sample.map((path) =>
        lstat(join(this.#place, path)).then(
          () => true,
          () => false,
        ),
      ),
    );
    return found.filter(Boolean).length > sample.length / 2;
  }
}

async function numbersOf(place: string): Promise<string> {
  const { dev, ino, birthtimeNs } = await stat(place, { bigint: true });
  return `${dev} ${ino} ${birthtimeNs}`;
}
