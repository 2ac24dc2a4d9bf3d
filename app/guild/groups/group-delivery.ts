import { storeHolds } from '~/base/patience';
import { createStore } from '~/base/store';

import type { ServantRecord } from '../people/servant-record';
import { deliver } from '../talk/delivery';
import type { TalkLine } from '../talk/talk-lines';

/** The line that is being heard or read now. All rooms share the user's ears, so there is one at a time. */
const delivered = createStore<TalkLine | null>(null);
let lastHeard = 0;

export const isDelivering = (): boolean => delivered.get() !== null;

/** When the last line of a group room came to its end, or the user spoke in one. */
export const lastGroupLineHeard = (): number => lastHeard;

export const groupLineEnds = (): Promise<void> => storeHolds(delivered, (line) => line === null);

/** Nobody waits any longer for what is being heard. */
export function endGroupLine(): void {
  lastHeard = Date.now();
  delivered.set(null);
}

/** Brings a line to the user. Whoever speaks next waits until it was heard or read. */
export async function deliverGroupLine(servant: ServantRecord, line: TalkLine): Promise<void> {
  delivered.set(line);
  await deliver(servant, line, { group: true });
  if (delivered.get() === line) endGroupLine();
}
