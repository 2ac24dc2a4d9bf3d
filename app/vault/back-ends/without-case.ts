import type { Vault } from './back-end';

/** A vault as most disks of other systems keep it: "Notes" and "notes" are one folder, which keeps its first name. */
export function withoutCase(vault: Vault): Vault {
  const names = new Map<string, string>();
  const real = async (path: string) => {
    const known = (await vault.list()).find((other) => other.toLowerCase() === path.toLowerCase());
    return known ?? path;
  };
  const folderName = (path: string) => {
    const [folder = '', ...rest] = path.split('/');
    if (rest.length === 0) return path;
    const kept = names.get(folder.toLowerCase()) ?? folder;
    names.set(folder.toLowerCase(), kept);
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
      const below = `${folder.toLowerCase()}/`;
      const isUsed = (await vault.list()).some((path) => path.toLowerCase().startsWith(below));
      if (!isUsed) names.delete(folder.toLowerCase());
    },
  };
}
