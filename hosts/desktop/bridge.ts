import type { ViewRecord } from '~/base/desktop-door';
import type { Fields } from '~/base/fields';

/** A page that is connected to the shell, as one of its bridges sees it. */
export interface Page {
  /** Names the page for as long as it is loaded, over all of its connections. */
  readonly id: string;
  /** What its window shows, when it isn't the main one. */
  readonly view?: ViewRecord;
  /** Sends what the page didn't ask for. */
  tell(event: string, payload: unknown): void;
  /** Tells all pages that may use the bridge, this one too. */
  tellAll(event: string, payload: unknown): void;
  /** Aborted when the page goes or the shell is to end: for work that nobody waits for then. */
  readonly signal: AbortSignal;
  /** Calls the listener once the connection has ended, also when it has by now. */
  onGone(listener: () => void): void;
  /**
   * Waits until all is done that a page asked for over connections that have ended. With another page's
   * name that is when the other page is gone.
   */
  whenDone(id: string): Promise<void>;
}

/** What the shell offers to pages under a name. Each has a file of its own, and a type in `app/base/`. */
export interface Bridge {
  /** The windows that may use it: "main", and the kinds of others. */
  readonly windows: 'all' | readonly string[];
  /** Answers a page's request. The page hears of a failure by its message. */
  answer(operation: string, input: Fields, page: Page): Promise<unknown>;
}
