const record = 'vesk:own-vault';

/**
 * The key of the vault that this window showed last, '' after the user closed it, null in a new window. Another
 * window may have opened another one since, which must not take its place when the page is loaded again.
 */
export function ownVault(): string | null {
  try {
    return sessionStorage.getItem(record);
  } catch {
    return null;
  }
}

export function setOwnVault(key: string): void {
  try {
    sessionStorage.setItem(record, key);
  } catch {
    // The next start opens the vault that was opened last.
  }
}
