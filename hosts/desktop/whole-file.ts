import { randomUUID } from 'node:crypto';
import {
  access,
  constants,
  copyFile,
  link,
  lstat,
  open,
  readdir,
  rename,
  rm,
  stat,
  utimes,
  type FileHandle,
} from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';

import { stagingEnding } from '~/grammar/vault-files';

export const hasCode = (error: unknown, ...codes: string[]): boolean =>
  error instanceof Error && 'code' in error && codes.includes(String(error.code));

/**
 * Writes a file that doesn't exist yet: whole, or not at all. Fails with EEXIST when somebody else
 * was faster.
 */
export async function createFile(place: string, bytes: Uint8Array, mode?: number): Promise<void> {
  const staged = await stage(place, bytes, mode);
  try {
    await link(staged, place).catch((error: unknown) => {
      if (hasCode(error, 'EEXIST')) throw error;
      // Some disks know no second name for a file.
      return copyFile(staged, place, constants.COPYFILE_EXCL);
    });
  } finally {
    await rm(staged, { force: true });
  }
  await keepNames(dirname(place));
}

/**
 * Puts new content in the place of a file in one step, so that nobody ever finds half of it. The
 * file keeps its mode. `check` runs last, and calls it off by failing.
 */
export async function replaceFile(
  place: string,
  bytes: Uint8Array,
  check?: () => Promise<void>,
): Promise<void> {
  // Whoever may write to the folder could also replace a file that is meant to be read only.
  await access(place, constants.W_OK);
  const { mode } = await stat(place);
  const staged = await stage(place, bytes, mode);
  try {
    await check?.();
    await rename(staged, place);
  } catch (error) {
    await rm(staged, { force: true });
    throw error;
  }
  await keepNames(dirname(place));
}

/**
 * Gives a file another place. Fails with EEXIST when something is there. `check` runs before the old name
 * goes, and calls it off by failing.
 */
export async function moveFile(
  from: string,
  to: string,
  check: () => Promise<void>,
): Promise<void> {
  try {
    await addName(from, to);
  } catch (error) {
    if (!hasCode(error, 'EEXIST') || !(await isSameEntry(from, to))) throw error;
    await rename(from, to);
    return keepNames(dirname(to));
  }
  try {
    await check();
    await rm(from);
  } catch (error) {
    await rm(to, { force: true });
    throw error;
  }
  await keepNames(dirname(to));
  await keepNames(dirname(from));
}

async function addName(from: string, to: string): Promise<void> {
  const { atime, mtime } = await stat(from);
  // What a link leads to depends on where it lies.
  const isLink = (await lstat(from)).isSymbolicLink();
  const linked = isLink ? Promise.reject(new Error('This is a link.')) : link(from, to);
  await linked.catch(async (error: unknown) => {
    if (hasCode(error, 'EEXIST', 'ENOENT')) throw error;
    // Some disks know no second name for a file.
    await copyFile(from, to, constants.COPYFILE_EXCL);
    await utimes(to, atime, mtime);
  });
}

/** Where case doesn't count, a file is found under its new name already. */
async function isSameEntry(one: string, other: string): Promise<boolean> {
  const [{ ino: first }, { ino: second }] = await Promise.all([lstat(one), lstat(other)]);
  return first === second && !(await readdir(dirname(other))).includes(basename(other));
}

async function stage(place: string, bytes: Uint8Array, mode?: number): Promise<string> {
  const staged = join(dirname(place), `.${randomUUID()}${stagingEnding}`);
  const file = await open(staged, 'wx', mode);
  try {
    await file.writeFile(bytes);
    // The mode given at opening is cut down by the user's mask.
    if (mode !== undefined) await file.chmod(mode);
    await file.sync();
  } catch (error) {
    await rm(staged, { force: true });
    throw error;
  } finally {
    await file.close();
  }
  return staged;
}

/** Makes sure that the folder itself is on the disk with its new names, on systems that offer that. */
async function keepNames(folder: string): Promise<void> {
  let opened: FileHandle | undefined;
  try {
    opened = await open(folder, 'r');
    await opened.sync();
  } catch {
    // The content is safe in any case.
  } finally {
    await opened?.close();
  }
}
