import { day } from '~/base/durations';
import { fieldsOf, textsOf } from '~/base/fields';
import { createStore } from '~/base/store';

import { memoriesOf } from '../memory/memories';
import { idleTalkMemories, type Memory } from '../memory/memory-record';
import { bestStemMatch, memoryCluster } from '../mind/line-checks';
import { changePool } from '../mind/thoughts';

type Rests = Readonly<Record<string, number>>;

/** When each memory was last spoken about. */
const rests = createStore<Rests>({}, { key: 'vesk-servant-memory-rest-v1', restore: restoreTimes });

/** Of what was saved by names, the times. */
export function restoreTimes(saved: unknown): Rests {
  const times = Object.entries(fieldsOf(saved)).filter(([, time]) => typeof time === 'number');
  return Object.fromEntries(times.map(([name, time]) => [name, Number(time)]));
}

/** The memories that a servant mused about lately, the newest last. */
const mused = createStore<readonly string[]>([], {
  key: 'vesk-servant-mused-v1',
  restore: textsOf,
});

const mostMused = 60;

export const musedMemories = mused.get;

export const noteMused = (id: string): void =>
  mused.set((ids) => [...ids.filter((other) => other !== id), id].slice(-mostMused));

/** The memories with which a servant may begin to talk by itself now. */
export const freshMemories = (servantId: string, now: number): readonly Memory[] =>
  idleTalkMemories(memoriesOf(servantId), new Map(Object.entries(rests.get())), now);

const forgottenAfter = day;

/** Lets what a servant just spoke about rest, with everything like it. */
export function restMemories(servantId: string, spoken: string, now: number): void {
  const memories = memoriesOf(servantId);
  const memory = bestStemMatch(spoken, memories);
  if (!memory) return;
  const cluster = memoryCluster(memory, memories);
  rests.set((times) =>
    Object.fromEntries([
      ...Object.entries(times).filter(([, time]) => now - time < forgottenAfter),
      ...cluster.map(({ id }) => [id, now] as const),
    ]),
  );
  changePool(servantId, (pool) => pool.filter(({ text }) => !bestStemMatch(text, cluster)));
}
