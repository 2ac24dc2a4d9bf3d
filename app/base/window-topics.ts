import { desktopShell, type VeskDesktop } from './desktop-door';

type Listener = (value: unknown) => void;

/** What the desktop's windows tell one another: the last value of each topic that reached this window. */
const lastValues = new Map<string, unknown>();
const listeners = new Map<string, Set<Listener>>();
let heard: VeskDesktop | undefined;

/** Tells all windows. Only the desktop's main window can: elsewhere it does nothing. */
export function publishTopic(topic: string, value: unknown): void {
  const shell = desktopShell();
  // A lost value is replaced by the next one.
  if (!shell?.view) shell?.publish?.(topic, value).catch(() => undefined);
}

/** Hears each value of a topic, beginning with the last one that is known here. */
export function subscribeTopic(topic: string, listener: Listener): () => void {
  hearShell();
  const subscribed = listeners.get(topic) ?? new Set();
  listeners.set(topic, subscribed);
  // Wrapped, so that a function which subscribes twice is heard twice and leaves one at a time.
  const entry = (value: unknown) => listener(value);
  subscribed.add(entry);
  if (lastValues.has(topic)) listener(lastValues.get(topic));
  return () => void subscribed.delete(entry);
}

function hearShell(): void {
  const shell = desktopShell();
  if (shell === heard) return;
  heard = shell;
  shell?.onState?.(({ topic, value }) => {
    lastValues.set(topic, value);
    for (const listener of [...(listeners.get(topic) ?? [])]) listener(value);
  });
}
