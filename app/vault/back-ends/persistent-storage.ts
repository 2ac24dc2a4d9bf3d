import { appLog } from '~/base/app-log';

/** Asks the browser not to clear what this device remembers when its disk runs full. */
export async function askPersistentStorage(): Promise<void> {
  const storage = globalThis.navigator?.storage;
  if (!storage?.persist) return;
  try {
    if ((await storage.persisted()) || (await storage.persist())) return;
    appLog(
      'warn',
      '볼트',
      '브라우저가 저장소 보존을 허락하지 않았다 — 공간이 모자라면 지워질 수 있다(동기화를 켜 두면 서버에 남는다)',
    );
  } catch {
    // A browser that can't answer keeps what it wants to keep.
  }
}
