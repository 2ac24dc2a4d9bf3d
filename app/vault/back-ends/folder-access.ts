const readWrite = { mode: 'readwrite' } as const;

declare global {
  interface FileSystemHandle {
    queryPermission?(wanted: typeof readWrite): Promise<PermissionState>;
    requestPermission?(wanted: typeof readWrite): Promise<PermissionState>;
  }
  // The browser's folder picker, which not every browser has.
  var showDirectoryPicker:
    | ((options: typeof readWrite & { readonly id: string }) => Promise<FileSystemDirectoryHandle>)
    | undefined;
}

export const hasFolderPicker = (): boolean => globalThis.showDirectoryPicker !== undefined;

/** Lets the user pick a folder. Closing the picker fails with an AbortError. */
export async function askForFolder(): Promise<FileSystemDirectoryHandle> {
  if (!globalThis.showDirectoryPicker) {
    throw new Error(
      '이 브라우저는 폴더 저장을 지원하지 않습니다. 데스크톱 Vesk 또는 Chrome·Edge를 사용해 주세요.',
    );
  }
  return globalThis.showDirectoryPicker({ id: 'vesk-vault', ...readWrite });
}

/** Whether a folder from an earlier visit may be used without asking again. */
export const isAccessible = async (folder: FileSystemDirectoryHandle): Promise<boolean> =>
  ((await folder.queryPermission?.(readWrite)) ?? 'granted') === 'granted';

/** Asks the user for a folder from an earlier visit. Browsers allow that only right after a click. */
export const askForAccess = async (folder: FileSystemDirectoryHandle): Promise<boolean> =>
  ((await folder.requestPermission?.(readWrite)) ?? 'granted') === 'granted';
