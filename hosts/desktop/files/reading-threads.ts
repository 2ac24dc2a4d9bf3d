import { availableParallelism } from 'node:os';
import { MessageChannel, Worker } from 'node:worker_threads';

import { diskWork, type DiskWork } from './disk-work';
import type { ThreadWork } from './reading-thread';

interface Thread {
  readonly worker: Worker;
  /** Fails when the thread ends, by itself or because it isn't needed. */
  readonly end: Promise<never>;
}

const mostThreads = 6;
/** Fewer files are read before a thread has begun to. */
const worthThreads = 8;
/** Threads cost memory, and are hardly needed once a vault was opened, in ms. */
const idleTime = 10_000;

/** Reads many files beside the shell, which has other things to answer. */
export function makeReadingThreads(program: URL): DiskWork {
  const threads: Thread[] = [];
  let asked = 0;
  let reading = 0;
  let timer: NodeJS.Timeout | undefined;

  const start = (): Thread => {
    const worker = new Worker(program);
    worker.unref();
    const end = new Promise<never>((_resolve, reject) => {
      worker.once('error', reject);
      worker.once('exit', () => reject(new Error('The reading thread has ended.')));
    });
    const thread = { worker, end };
    end.catch(() => threads.splice(threads.indexOf(thread), 1));
    threads.push(thread);
    return thread;
  };
  const stop = () => threads.forEach(({ worker }) => void worker.terminate());

  const ask = async <Answer>(work: ThreadWork): Promise<Answer> => {
    clearTimeout(timer);
    reading++;
    const count = Math.min(mostThreads, availableParallelism());
    const idle = threads.length < count ? undefined : threads[asked++ % count];
    const { worker, end } = idle ?? start();
    const { port1, port2 } = new MessageChannel();
    try {
      const answer = new Promise<Answer>((resolve) => port1.once('message', resolve));
      worker.postMessage({ work, port: port2 }, [port2]);
      return await Promise.race([answer, end]);
    } finally {
      port1.close();
      if (--reading === 0) timer = setTimeout(stop, idleTime).unref();
    }
  };

  return {
    readScrolls: (scrolls) =>
      scrolls.length < worthThreads ? diskWork.readScrolls(scrolls) : ask({ scrolls }),
    keepContents: (contents) => ask({ contents }),
  };
}
