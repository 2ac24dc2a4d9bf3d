import { createStore } from '~/base/store';

import { withEnd } from './ask-end';
import {
  allBrains,
  brainErrorText,
  noModels,
  onBrainsChanged,
  registerBrain,
  type Brain,
  type BrainModels,
} from './brains';
import { commandBrains } from './command-brains';
import { startConnections } from './connections';
import { localBrain } from './local-brain';

/** A brain, as one chooses it, with the models that it has. */
export interface BrainEntry extends BrainModels {
  readonly id: string;
  readonly name: string;
  readonly note: string;
}

/** The brains that this window can reach; null until somebody asked for them. */
export const brains = createStore<{ readonly list: readonly BrainEntry[] | null }>({ list: null });

/** A service that doesn't answer must not keep the others from being shown. */
const patience = 20_000;

async function entryOf(brain: Brain, refresh: boolean): Promise<BrainEntry> {
  const { id, name, note } = brain;
  const models = await withEnd(
    { timeout: patience },
    () => {},
    () => brain.models(refresh),
  ).catch((error: unknown) => noModels(brainErrorText(error, '모델 목록을 읽지 못했어요.')));
  return { id, name, note, ...models };
}

let loading: Promise<void> | undefined;

/** Fills `brains`. `refresh` asks for the models anew. */
export function loadBrains(refresh = false): Promise<void> {
  if (loading && !refresh) return loading;
  const load = async () => {
    const ready = allBrains().filter((brain) => brain.ready());
    const list = await Promise.all(ready.map((brain) => entryOf(brain, refresh)));
    if (loading === own) brains.set({ list });
  };
  const own = load();
  loading = own;
  return own;
}

/** Enters the brains that every window has, then those of the user's connections. */
export function startBrains(): () => void {
  const takeOut = [...commandBrains, localBrain].map(registerBrain);
  let isDue = false;
  const stop = onBrainsChanged(() => {
    // What is being loaded lacks the change, and is dropped.
    const isWanted = loading !== undefined || brains.get().list !== null;
    loading = undefined;
    if (isDue || !isWanted) return;
    // Connections come and go several at once.
    isDue = true;
    queueMicrotask(() => {
      isDue = false;
      void loadBrains();
    });
  });
  const stopConnections = startConnections();
  return () => {
    stop();
    stopConnections();
    for (const takeOutOne of takeOut) takeOutOne();
    brains.set({ list: null });
  };
}
