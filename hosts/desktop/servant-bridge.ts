import type { Fields } from '~/base/fields';

import type { Bridge, Page } from './bridge';

/** The page that asks: the same object as long as its connection lasts. */
export type Caller = Pick<Page, 'signal' | 'tell' | 'tellAll'>;

/** Answers one of the requests that pages make for servants. What it fails with, the user reads. */
type HostRequest = (input: Fields, caller: Caller) => Promise<unknown>;

/** Requests by their names, such as "local.chat". */
export type HostRequests = Readonly<Record<string, HostRequest>>;

/** Answers `veskServant`, or a bridge like it for some windows only. To offer more is to add a request. */
export const makeServantBridge = (
  requests: HostRequests,
  windows: Bridge['windows'] = 'all',
): Bridge => ({
  windows,
  async answer(operation, input, page) {
    const request = Object.hasOwn(requests, operation) ? requests[operation] : undefined;
    // Pages know these words, and tell the user to start Vesk anew.
    if (!request) throw new Error(`지원하지 않는 서번트 명령: ${operation}`);
    return request(input, page);
  },
});
