import { createStore } from '~/base/store';

interface Notice {
  readonly id: number;
  readonly text: string;
  /** "info", "ok", "warn" or "error"; any other word looks like "info". */
  readonly tone: string;
}

export interface NoticeOptions {
  readonly tone?: string;
  /** In milliseconds. With 0 the notice stays until it is pressed. */
  readonly timeout?: number;
}

const mostShown = 4;
const usualTimeout = 3500;
const timeouts = new Map([
  ['warn', 6000],
  ['error', 8000],
]);

const timers = new Map<number, ReturnType<typeof setTimeout>>();
let lastId = 0;

/** Notices and layers share one row of ids. */
export const nextId = (): number => ++lastId;

/** What is shown, oldest first. */
export const noticeStore = createStore<readonly Notice[]>([]);

/**
 * Tells the user how something that they asked for turned out. A notice that is still shown is not
 * shown twice: its clock starts again. Returns what takes it away.
 */
export function notice(
  text: string,
  { tone = 'info', timeout = timeouts.get(tone) ?? usualTimeout }: NoticeOptions = {},
): () => void {
  const shown = noticeStore.get().find((each) => each.text === text && each.tone === tone);
  const id = shown?.id ?? nextId();
  if (!shown) {
    noticeStore.set((notices) => [...notices, { id, text, tone }].slice(-mostShown));
  }
  const dismiss = () => dismissNotice(id);
  stopTimer(id);
  if (timeout > 0) timers.set(id, setTimeout(dismiss, timeout));
  return dismiss;
}

export function dismissNotice(id: number): void {
  stopTimer(id);
  noticeStore.set((notices) =>
    notices.some((each) => each.id === id) ? notices.filter((each) => each.id !== id) : notices,
  );
}

function stopTimer(id: number): void {
  clearTimeout(timers.get(id));
  timers.delete(id);
}
