import { randomUUID } from 'node:crypto';
import {
  access,
  constants,
  copyFile,
  link,
  open,
  rename,
  rm,
  stat,
  type FileHandle,
} from 'node:fs/promises';
import { dirname, join } from 'node:path';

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
