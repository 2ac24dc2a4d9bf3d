import { createStore } from '~/base/store';

import { isElsewhere } from './other-talk';
import { linesOf, useTalk, type TalkLine } from './talk-lines';

/** A turn is being prepared ("wait"), or its answer is being written and can be stopped. */
type Answering = 'wait' | AbortController;

/**
 * The servants that are answering the user in this window: nothing else is asked of a model meanwhile. From a
 * turn's beginning to its end the servant never leaves it.
 */
export const answering = createStore<ReadonlyMap<string, Answering>>(new Map());

const isAnsweredElsewhere = (lines: readonly TalkLine[]): boolean =>
  lines.some((line) => line.status === 'running' && isElsewhere(line));

/** Whether the servant answers the user, here or in another window: it gives one answer at a time. */
export const isAnswering = (servantId: string): boolean =>
  answering.get().has(servantId) || isAnsweredElsewhere(linesOf(servantId));

export function useAnswering(servantId: string): boolean {
  const isHere = answering.use((servants) => servants.has(servantId));
  return isAnsweredElsewhere(useTalk(servantId)) || isHere;
}

/** Null when the answer has ended. */
export function setAnswering(servantId: string, state: Answering | null): void {
  answering.set((servants) => {
    const next = new Map(servants);
    if (state) next.set(servantId, state);
    else next.delete(servantId);
    return next;
  });
}

/** Stops the answer that is being written. One that is still prepared can't be stopped. */
export function hush(servantId: string): void {
  const state = answering.get().get(servantId);
  if (state instanceof AbortController) state.abort();
}

/** By servant, the line that can be asked for again: its last answer. */
export const retryable = createStore<ReadonlyMap<string, string>>(new Map());

/** Null when there is none. */
export const offerAgain = (servantId: string, lineId: string | null): void =>
  retryable.set((lines) => {
    const next = new Map(lines);
    if (lineId === null) next.delete(servantId);
    else next.set(servantId, lineId);
    return next;
  });
