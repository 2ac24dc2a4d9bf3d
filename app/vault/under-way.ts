import { createStore } from '~/base/store';
import { isWithin } from '~/grammar/vault-paths';

import type { VaultSession } from './session';

/** The files and folders that are being changed, and how far that is: from 0 to 1. */
export const underWay = createStore<ReadonlyMap<string, number>>(new Map());

interface Change {
  readonly session: VaultSession;
  readonly path: string;
  readonly steps: number;
  done: number;
}

/** The one that began first comes first: others at the same path wait for it. */
const changes = new Set<Change>();

/**
 * Shows that a file or folder is being changed, from now until the change ends. `steps` says how often
 * `tellDone` will name a file there.
 */
export async function showUnderWay<Result>(
  path: string,
  steps: number,
  session: VaultSession,
  change: () => Promise<Result>,
): Promise<Result> {
  const entry = { session, path, steps, done: 0 };
  changes.add(entry);
  show();
  try {
    return await change();
  } finally {
    changes.delete(entry);
    show();
  }
}

/** Tells that these files were kept, or moved. It costs nothing when no long change is shown. */
export function tellDone(paths: readonly string[], session: VaultSession): void {
  if (changes.size === 0) return;
  const running = [...changes].filter((change) => change.session === session);
  for (const path of paths) {
    const change = running.find((each) => isWithin(path, each.path));
    if (change) change.done++;
  }
  show();
}

function show(): void {
  const shares = new Map<string, number>();
  for (const { session, path, steps, done } of changes) {
    // Whole percents are enough: each share is drawn.
    const share = Math.min(1, Math.floor((100 * done) / Math.max(1, steps)) / 100);
    if (session.isOpen && !shares.has(path)) shares.set(path, share);
  }
  underWay.set(shares);
}
