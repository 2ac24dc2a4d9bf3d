import { useSyncExternalStore } from 'react';

import { isSecondaryWindow } from './desktop-door';
import { delayedSave, readSaved } from './saved-value';

/** An observable value. Code reads and sets it; screens take the slice that they need with `use`. */
export interface Store<T> {
  get(): T;
  /** Takes the next value or a function of the current one. Setting the same value does nothing. */
  set(next: T | ((current: T) => T)): void;
  /** Listeners run synchronously, in the order in which they subscribed. */
  subscribe(listener: () => void): () => void;
  /** For screens. The selector must return the same object as long as nothing it reads changed. */
  use(): T;
  use<Slice>(selector: (value: T) => Slice): Slice;
}

interface StoreOptions<T> {
  /** The key of local storage under which the value is remembered on this device. */
  readonly key: string;
  /** Turns what was saved into a value; without it, saved fields are laid over the initial ones. */
  readonly restore?: (saved: unknown, initial: T) => T;
}

export function createStore<T>(initial: T, options?: StoreOptions<T>): Store<T> {
  const saved = options ? readSaved(options.key) : null;
  let value = options && saved ? restoreSaved(saved, initial, options) : initial;
  const listeners = new Set<() => void>();
  const save =
    options && !isSecondaryWindow() ? delayedSave(options.key, saved, () => value) : undefined;

  const get = () => value;
  const subscribe = (listener: () => void) => {
    // Wrapped, so that a function which subscribes twice is heard twice and leaves one at a time.
    const entry = () => listener();
    listeners.add(entry);
    return () => void listeners.delete(entry);
  };
  return {
    get,
    subscribe,
    set(next) {
      const resolved = next instanceof Function ? next(value) : next;
      if (Object.is(resolved, value)) return;
      value = resolved;
      for (const listener of [...listeners]) listener();
      save?.();
    },
    use<Slice>(selector?: (current: T) => Slice) {
      const read = () => (selector ? selector(value) : value);
      return useSyncExternalStore(subscribe, read, read) as T & Slice;
    },
  };
}

function restoreSaved<T>(text: string, initial: T, { restore }: StoreOptions<T>): T {
  try {
    const saved: unknown = JSON.parse(text);
    return restore ? restore(saved, initial) : Object.assign({}, initial, saved);
  } catch {
    return initial;
  }
}
