import { askForAccess, askForFolder, hasFolderPicker, isAccessible } from './folder-access';
import { makeFolderVault } from './folder-vault';
import { askPersistentStorage } from './persistent-storage';
import { folderOfKey, forgetFolder, lastFolder, recentFolders } from './recent-folders';
import type { VaultPlace } from './vault-place';

/** In a plain browser: folders that the user picked there, and the browser's own storage. */
export const browserPlace: VaultPlace = {
  canPick: hasFolderPicker,
  pick: async () => makeFolderVault(await askForFolder()),
  async last() {
    const folder = await lastFolder();
    return folder && openAgain(folder);
  },
  async known(key, asks) {
    const folder = await folderOfKey(key);
    if (!folder) throw new Error('이 폴더를 다시 선택해 주세요.');
    if (!asks) return openAgain(folder, key);
    if (!(await askForAccess(folder))) throw new Error('폴더 읽기·쓰기 권한이 필요합니다.');
    return makeFolderVault(folder, key);
  },
  async ofAccount(owner, id) {
    let folder = await navigator.storage.getDirectory();
    for (const step of ['vesk-accounts', owner, id]) {
      folder = await folder.getDirectoryHandle(step, { create: true });
    }
    return makeFolderVault(folder);
  },
  recent: recentFolders,
  forget: forgetFolder,
  askPersistentStorage,
};

async function openAgain(folder: FileSystemDirectoryHandle, key?: string) {
  if (await isAccessible(folder)) return makeFolderVault(folder, key);
  throw new Error('PERMISSION: 보관함 폴더에 다시 접근하도록 허용해 주세요.');
}
