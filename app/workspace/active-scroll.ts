import { createStore } from '~/base/store';

export interface ActiveScroll {
  readonly path: string | null;
  /** Its text without the front matter, as it was a moment ago. */
  readonly body: string;
}

/** The scroll in the editor of the focused pane. Only the scroll editor writes it. */
export const activeDocStore = createStore<ActiveScroll>({ path: null, body: '' });
