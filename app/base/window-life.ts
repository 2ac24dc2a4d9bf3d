import { windowId } from './window-id';

const prefix = 'vesk:window/';
const lockOf = (window: string): string => prefix + window;

/** Old browsers have none. There, each window takes itself for the only one. */
const locks = (): LockManager | undefined => globalThis.navigator?.locks;

const listeners = new Set<() => void>();

/** Calls back whenever another window has ended, in whatever way. */
export function onWindowGone(listener: () => void): () => void {
  const entry = () => listener();
  listeners.add(entry);
  return () => void listeners.delete(entry);
}

/**
 * Lets others know that this window lives, until it ends: the browser itself gives its lock back. From then on
 * this window hears of the others' ends. Returns the way to stop, for tests.
 */
export function startWindowLife(): () => void {
  const manager = locks();
  if (!manager) return () => undefined;
  const ending = new AbortController();
  const own = lockOf(windowId());
  const follow = (name: string) => {
    const tell = () => {
      if (!ending.signal.aborted) for (const listener of listeners) listener();
    };
    const { signal } = ending;
    manager.request(name, { mode: 'shared', signal }, tell).catch(() => undefined);
  };

  const others = new BroadcastChannel('vesk-windows');
  others.addEventListener('message', ({ data }: MessageEvent<unknown>) => follow(String(data)));
  void manager.request(own, async () => {
    if (ending.signal.aborted) return;
    others.postMessage(own);
    const { held = [] } = await manager.query();
    for (const { name = '' } of held) if (name.startsWith(prefix) && name !== own) follow(name);
    await new Promise((resolve) => ending.signal.addEventListener('abort', resolve));
  });
  return () => {
    ending.abort();
    others.close();
  };
}

/** Whether that window is gone, and whatever it had begun will be ended by nobody else. */
export async function isWindowGone(window: string): Promise<boolean> {
  const options = { mode: 'shared', ifAvailable: true } as const;
  const isFree = await locks()?.request(lockOf(window), options, (lock) => lock !== null);
  return isFree ?? window !== windowId();
}

/** All windows that live now. */
export async function livingWindows(): Promise<ReadonlySet<string>> {
  const { held = [] } = (await locks()?.query()) ?? {};
  const names = held.map(({ name = '' }) => name).filter((name) => name.startsWith(prefix));
  return new Set(names.map((name) => name.slice(prefix.length)));
}

/** The same for one that may just be ending: a busy computer takes a while to end a page that hangs. */
export async function isWindowGoneWithin(window: string, patience: number): Promise<boolean> {
  const options = { mode: 'shared', signal: AbortSignal.timeout(patience) } as const;
  const ended = locks()?.request(lockOf(window), options, () => true);
  return (await ended?.catch(() => false)) ?? window !== windowId();
}

/** Does the work while no other window does what has the same name. */
export const whileAlone = async (name: string, work: () => Promise<void>): Promise<void> =>
  locks()?.request(`vesk:${name}`, work) ?? work();

/** Keeps something going in one window only. When that one ends, another goes on with it. Returns the way to stop. */
export function startAlone(name: string, start: () => () => void): () => void {
  const ending = new AbortController();
  let stop = () => {};
  void whileAlone(name, async () => {
    if (ending.signal.aborted) return;
    stop = start();
    await new Promise((resolve) => ending.signal.addEventListener('abort', resolve));
  });
  return () => {
    stop();
    ending.abort();
  };
}
