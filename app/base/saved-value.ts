import { isRecord } from './fields';
import { onPageHide } from './page-life';

const saveDelay = 150;

/** What the browser remembers under a key; null for nothing, and where the page may not ask. */
export function readSaved(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

/**
 * Makes the function that saves a value as JSON shortly after its last change, and at once when the page
 * may be ending. `saved` is the text from which the value was made.
 */
export function delayedSave(key: string, saved: string | null, read: () => unknown): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let stopListening: (() => void) | undefined;
  /** What this window read or wrote last, and the value at that moment. */
  let known = saved;
  let before = read();
  let isShared = false;
  const write = () => {
    clearTimeout(timer);
    stopListening?.();
    stopListening = undefined;
    try {
      const now = read();
      const current = readSaved(key);
      isShared ||= current !== known;
      const next = JSON.stringify(isShared ? joinSaved(current, before, now) : now);
      localStorage.setItem(key, next);
      known = next;
      before = now;
    } catch {
      // A full or forbidden storage only means that this device forgets; the next change tries again.
    }
  };
  return () => {
    clearTimeout(timer);
    timer = setTimeout(write, saveDelay);
    stopListening ??= onPageHide(write);
  };
}

/**
 * The value to save when another window saves under the same key: what that one left there, with the
 * members that changed in this one. Of one member, the later save wins.
 */
function joinSaved(saved: string | null, before: unknown, now: unknown): unknown {
  try {
    return joinMembers(JSON.parse(saved ?? ''), before, now, recordDepth);
  } catch {
    return now;
  }
}

/** The members of a value and, of what is kept for each vault, the vaults. Anything deeper is one piece. */
const recordDepth = 2;

function joinMembers(saved: unknown, before: unknown, now: unknown, depth: number): unknown {
  if (saved !== undefined && JSON.stringify(before) === JSON.stringify(now)) return saved;
  if (depth === 0 || !isRecord(saved) || !isRecord(before) || !isRecord(now)) return now;
  const known = new Map(Object.entries(before));
  const joined = new Map(Object.entries(saved));
  for (const name of known.keys()) if (!Object.hasOwn(now, name)) joined.delete(name);
  for (const [name, value] of Object.entries(now)) {
    joined.set(name, joinMembers(joined.get(name), known.get(name), value, depth - 1));
  }
  return Object.fromEntries(joined);
}
