import { parentPort, type MessagePort } from 'node:worker_threads';

import type { WantedScroll } from '~/grammar/read-scrolls';

import type { WantedContents } from './contents-on-disk';
import { diskWork } from './disk-work';

export type ThreadWork =
  | { readonly scrolls: readonly WantedScroll[] }
  | { readonly contents: WantedContents };

interface ThreadRequest {
  readonly work: ThreadWork;
  /** Where the answer goes. */
  readonly port: MessagePort;
}

parentPort?.on('message', ({ work, port }: ThreadRequest) => {
  if ('scrolls' in work) {
    void diskWork
      .readScrolls(work.scrolls)
      .then((found) => port.postMessage(found, [found.buffer]));
  } else void diskWork.keepContents(work.contents).then((hashes) => port.postMessage(hashes));
});
