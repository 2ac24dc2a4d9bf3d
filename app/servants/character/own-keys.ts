import { readSaved } from '~/base/saved-value';

/** What each character's window keeps for its servant, under these names and the servant's id. */
export const modelKey = 'vesk:mascot-model';
export const framingKey = 'vesk:mascot-framing';
export const spotKey = 'vesk:mascot-spot';

export const readOwn = (key: string, servantId: string): string | null =>
  readSaved(`${key}:${servantId}`);

/** Saved at once: these windows keep no stores. */
export function saveOwn(key: string, servantId: string, value: string): void {
  try {
    localStorage.setItem(`${key}:${servantId}`, value);
  } catch {
    // A full or forbidden storage only means that this device forgets.
  }
}

/** Once, there was one character only. */
export function takeOverOlderKeys(servantId: string): void {
  for (const key of [modelKey, framingKey]) {
    const older = readSaved(key);
    if (older === null) continue;
    if (readOwn(key, servantId) === null) saveOwn(key, servantId, older);
    localStorage.removeItem(key);
  }
}
