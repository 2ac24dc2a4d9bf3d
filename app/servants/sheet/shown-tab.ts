import { readSaved } from '~/base/saved-value';
import { createStore } from '~/base/store';

const key = 'vesk:servant-settings-tab';

/** The tab at which the sheets of all servants are open; null until one was chosen on this device. */
export const shownTab = createStore(readSaved(key));

export function showTab(id: string): void {
  shownTab.set(id);
  try {
    localStorage.setItem(key, id);
  } catch {
    // The next window then opens its sheets at the first tab.
  }
}
