import { placeIn } from '~/base/sorting';

import { toDayKey, twoDigits } from './days';

const longestPath = 1_024;
/** A backslash, a colon, or a control character: one below the space. */
const forbiddenCharacter = /[\\:]|[^ -\uffff]/;
const forbiddenSegment = /(?:^|\/)(?:[^/]*[. ])?(?:\/|$)/;

const foreignSegment = /(?:^|\/)(?:node_modules|\.git|\.trash|\.obsidian)(?:\/|$)/;
const deviceFolder = /^\.vesk\/(?:local|history)\//;
const vaultFileEnding = /\.(?:md|png|jpe?g|webp|gif|avif|svg|pdf)$/i;
const vaultFolder =
  /^(?:attachments|\.vesk\/(?:data|settings|modes|themes|snippets|extensions|conflicts))\//;
const vaultSettingsFile = /^\.vesk\/(?:modes|appearance)\.json$/;

/**
 * Whether the text may be used as a path inside a vault: relative, with "/" between segments, none
 * of which is empty, leads elsewhere or ends in a dot or a space.
 */
export function staysInVault(path: string): boolean {
  return (
    path.length <= longestPath && !forbiddenCharacter.test(path) && !forbiddenSegment.test(path)
  );
}

/** Throws for a path that doesn't stay inside the vault. */
export function checkVaultPath(path: string): void {
  if (!staysInVault(path)) throw new Error('보관함 안의 올바른 상대 경로가 필요합니다.');
}

/** Whether the file belongs to the vault, so that it is listed and synced. */
export function isVaultPath(path: string): boolean {
  return (
    (vaultFileEnding.test(path) || vaultFolder.test(path) || vaultSettingsFile.test(path)) &&
    !foreignSegment.test(path) &&
    !deviceFolder.test(path)
  );
}

/** The folder that holds a file or folder, '' for the vault's root. */
export function folderOf(path: string): string {
  return path.slice(0, Math.max(0, path.lastIndexOf('/')));
}

/** The last segment of a path. */
export function fileNameOf(path: string): string {
  return path.slice(path.lastIndexOf('/') + 1);
}

/** The path of a name inside a folder, where '' is the vault's root. */
export function joinPath(folder: string, name: string): string {
  return folder === '' ? name : `${folder}/${name}`;
}

/** The paths below a folder, out of a list in the order of code units. */
export function pathsBelow(sorted: readonly string[], folder: string): readonly string[] {
  // They stand side by side, up to what begins with the character after "/".
  return sorted.slice(placeIn(sorted, `${folder}/`), placeIn(sorted, `${folder}0`));
}

/** Whether the path is that of the folder or of something in it. */
export const isWithin = (path: string, folder: string): boolean =>
  path === folder || path.startsWith(`${folder}/`);

/** Where a path is after `from`, which may be a folder above it, has become `to`. */
export const movedPath = (path: string, from: string, to: string): string =>
  isWithin(path, from) ? to + path.slice(from.length) : path;

/** A path as what stands before its extension, and the extension with its dot ('' without one). */
export function splitExtension(path: string): [stem: string, extension: string] {
  const dot = path.lastIndexOf('.');
  return dot > path.lastIndexOf('/') ? [path.slice(0, dot), path.slice(dot)] : [path, ''];
}

/**
 * The first path that is not taken: the path itself, then with " 2", " 3" … before its extension.
 * A test that answers later makes the result a promise.
 */
export function freePath(path: string, isTaken: (candidate: string) => boolean): string;
export function freePath(
  path: string,
  isTaken: (candidate: string) => Promise<boolean>,
): Promise<string>;
export function freePath(
  path: string,
  isTaken: (candidate: string) => boolean | Promise<boolean>,
): string | Promise<string> {
  const [stem, extension] = splitExtension(path);
  const tryFrom = (count: number): string | Promise<string> => {
    for (let next = count; ; next++) {
      const candidate = next === 1 ? path : `${stem} ${next}${extension}`;
      const taken = isTaken(candidate);
      if (taken === false) return candidate;
      if (taken !== true) return taken.then((is) => (is ? tryFrom(next + 1) : candidate));
    }
  };
  return tryFrom(1);
}

/** Alike for names that many disks take for one: they differ only in case, or in how Hangul is put together. */
export const oneName = (path: string): string => path.normalize().toLowerCase();

/** Where the version of a file goes that lost against another one, named after the minute. */
export function conflictCopyPath(
  path: string,
  isTaken: (candidate: string) => boolean,
  now = new Date(),
): string {
  const [stem, extension] = splitExtension(path);
  const stamp = `${toDayKey(now)} ${twoDigits(now.getHours())}${twoDigits(now.getMinutes())}`;
  for (let count = 1; ; count++) {
    const number = count === 1 ? '' : ` ${count}`;
    const candidate = `${stem} (충돌 ${stamp}${number})${extension}`;
    if (!isTaken(candidate)) return candidate;
  }
}
