import { isVaultPath } from '~/grammar/vault-paths';

/** So long after sync wrote a file, what is told of it counts as told of that write. */
const echoTime = 3_000;
/** Until when, by `performance.now()`: the clock may be set meanwhile. */
const echoes = new Map<string, number>();

/** Sync is about to write these files, or just did. */
export function expectEcho(paths: Iterable<string>): void {
  const now = performance.now();
  for (const [path, until] of echoes) if (until <= now) echoes.delete(path);
  for (const path of paths) echoes.set(path, now + echoTime);
}

/** Whether a change of this file that the vault tells is most likely sync's own, for which no pass is needed. */
export const isSyncEcho = (path: string): boolean => (echoes.get(path) ?? 0) > performance.now();

let isTelling = false;

/** Tells the application what sync wrote. */
export function tellOwnWrites(tell: () => void): void {
  isTelling = true;
  try {
    tell();
  } finally {
    isTelling = false;
  }
}

/** Whether what the application hears just now is sync's own work, and no edit of the user's. */
export const isToldBySync = (): boolean => isTelling;

interface StaleMarks {
  readonly paths: readonly string[];
  /** Any file may have changed, come or gone. */
  readonly all: boolean;
}

let stalePaths = new Set<string>();
let isAllStale = false;

/** What sync knows of these files may be wrong by now; null when that goes for all. */
export function markHashesStale(paths: readonly string[] | null): void {
  if (paths === null) isAllStale = true;
  else for (const path of paths) if (isVaultPath(path)) stalePaths.add(path);
}

/** The marks made since somebody asked last. */
export function takeStaleMarks(): StaleMarks {
  const marks = { paths: [...stalePaths], all: isAllStale };
  stalePaths = new Set();
  isAllStale = false;
  return marks;
}
