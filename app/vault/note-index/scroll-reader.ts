import { readScrolls, type FoundScroll, type WantedScroll } from '~/grammar/read-scrolls';

import { statFiles } from '../files/file-times';
import { readVaultBytes } from '../files/files';
import type { VaultSession } from '../session';

type Read = (scrolls: readonly WantedScroll[]) => Promise<readonly FoundScroll[]>;

interface ScrollReader {
  /** Looks at some of the scrolls that the reader was opened for, and answers in their order. */
  readonly read: Read;
  /** How many such requests are best under way at once. */
  readonly atOnce: number;
  readonly close: () => void;
}

const nothing = () => undefined;
const workerCount = 4;
/** Fewer scrolls are read before the workers have started. */
const worthWorkers = 100;

/** A shell that can reads scrolls itself, and workers read many that the browser keeps. All others the page. */
export function openScrollReader(
  session: VaultSession,
  scrolls: readonly WantedScroll[],
): ScrollReader {
  const { readScrolls: askShell, browserFolder } = session.vault;
  // The shell goes on while the page is busy with its screens.
  if (askShell) return { read: orOnPage(session, askShell), atOnce: 32, close: nothing };
  if (!browserFolder || scrolls.length < worthWorkers) {
    return { read: readOnPage(session, scrolls), atOnce: 8, close: nothing };
  }
  const workers = startWorkers(browserFolder);
  return { ...workers, read: orOnPage(session, workers.read), atOnce: 8 };
}

/**
 * Tries again on the page what failed elsewhere: a file may have been replaced while it was read, or
 * others be refused what the page may do.
 */
const orOnPage =
  (session: VaultSession, read: Read): Read =>
  async (some) => {
    const found = await read(some).catch(() => some.map(() => 'failed' as const));
    const failed = some.filter((_, index) => found[index] === 'failed');
    if (failed.length === 0) return found;
    const again = (await readOnPage(session, failed)(failed)).values();
    return found.map((one) => (one === 'failed' ? (again.next().value ?? one) : one));
  };

/** Reads through the vault, which is asked for the times of all these scrolls at once. */
function readOnPage(session: VaultSession, scrolls: readonly WantedScroll[]): Read {
  const paths = scrolls.map(({ path }) => path);
  const times = statFiles(paths, session).catch(() => null);
  return async (some) => {
    const known = await times;
    const found = await readScrolls(some, async (path) => ({
      time: known?.get(path),
      bytes: () => readVaultBytes(path, session),
    }));
    // Pieces cut out of a text would keep all of it in memory. A copy, as workers send it, has its own.
    return structuredClone(found);
  };
}

function startWorkers(folder: FileSystemDirectoryHandle): Pick<ScrollReader, 'read' | 'close'> {
  const workers = Array.from({ length: workerCount }, () => {
    const worker = new Worker(new URL('./reading-worker.ts', import.meta.url), { type: 'module' });
    worker.postMessage(folder);
    return worker;
  });
  const breakdown = new Promise<unknown>((resolve) => {
    for (const worker of workers) worker.onerror = resolve;
  });
  let asked = 0;
  return {
    read(scrolls) {
      const { port1, port2 } = new MessageChannel();
      const answer = new Promise<readonly FoundScroll[]>((resolve) => {
        port1.onmessage = ({ data }: MessageEvent<readonly FoundScroll[]>) => {
          port1.close();
          resolve(data);
        };
      });
      workers[asked++ % workerCount]?.postMessage(scrolls, [port2]);
      return Promise.race([answer, breakdown.then(() => scrolls.map(() => 'failed' as const))]);
    },
    close: () => workers.forEach((worker) => worker.terminate()),
  };
}
