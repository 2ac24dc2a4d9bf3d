import { useSyncExternalStore } from 'react';

import { readSaved } from './saved-value';

/**
 * One of a few words that this device remembers for all windows. Unlike a store's value it is written at once
 * and by every window, also by the desktop's character windows.
 */
interface DeviceChoice<Choice extends string> {
  get(): Choice;
  set(choice: Choice): void;
  /** Hears changes of other windows, too. */
  subscribe(listener: () => void): () => void;
  /** For screens. */
  use(): Choice;
}

/** `usual` holds until one of the choices was saved under the key. */
export function deviceChoice<Choice extends string>(
  key: string,
  choices: readonly Choice[],
  usual: Choice,
): DeviceChoice<Choice> {
  const listeners = new Set<() => void>();
  const get = () => {
    const saved = readSaved(key);
    return choices.find((choice) => choice === saved) ?? usual;
  };
  const subscribe = (listener: () => void) => {
    const follow = (event: StorageEvent) => {
      // Without a key, all that the device remembered was removed.
      if (event.key === key || event.key === null) listener();
    };
    listeners.add(listener);
    window.addEventListener('storage', follow);
    return () => {
      listeners.delete(listener);
      window.removeEventListener('storage', follow);
    };
  };
  return {
    get,
    subscribe,
    use: () => useSyncExternalStore(subscribe, get, get),
    set(choice) {
      try {
        localStorage.setItem(key, choice);
      } catch {
        // A full or forbidden storage only means that this device forgets.
      }
      for (const listener of [...listeners]) listener();
    },
  };
}
