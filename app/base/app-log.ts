import { createStore } from './store';

export type LogLevel = 'info' | 'warn' | 'error';

interface AppLogEntry {
  readonly id: number;
  readonly at: number;
  readonly level: LogLevel;
  /** A short word for the area: "볼트", "저장", "모드" … */
  readonly source: string;
  readonly text: string;
}

const longest = 500;
let lastId = 0;

/** The newest entries, oldest first. */
export const appLogStore = createStore<readonly AppLogEntry[]>([]);

/** Tells the user what background work did. Results that they asked for are notices instead. */
export function appLog(level: LogLevel, source: string, text: string): void {
  const entry = { id: ++lastId, at: Date.now(), level, source, text };
  appLogStore.set((entries) => [...entries.slice(1 - longest), entry]);
}

export const clearAppLog = (): void => appLogStore.set([]);
