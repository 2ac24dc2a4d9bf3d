import { oneName } from '~/grammar/vault-paths';

import type { Vault } from './back-end';

/**
 * A vault as most disks of other systems keep it: "Notes" and "notes" are one folder, which keeps its first name.
 * It doesn't mind either how Hangul is put together.
 */
export function withoutCase(vault: Vault): Vault {
  const names = new Map<string, string>();
  const real = async (path: string) => {
    const known = (await vault.list()).find((other) => oneName(other) === oneName(path));
    return known ?? path;
  };
  const folderName = (path: string) => {
    const [folder = '', ...rest] = path.split('/');
    if (rest.length === 0) return path;
    const kept = names.get(oneName(folder)) ?? folder;
    names.set(oneName(folder), kept);
    return [kept, ...rest].join('/');
  };
  return {
    ...vault,
    list: () => vault.list(),
    read: async (path) => vault.read(await real(path)),
    write: async (path, bytes, expected) =>
      vault.write(await real(folderName(path)), bytes, expected),
    remove: async (path, expected) => vault.remove(await real(path), expected),
    async removeEmptyDir(folder) {
      const below = `${oneName(folder)}/`;
      const isUsed = (await vault.list()).some((path) => oneName(path).startsWith(below));
      if (!isUsed) names.delete(oneName(folder));
    },
  };
}
