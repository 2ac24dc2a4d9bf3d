import type { VaultSession } from '~/vault/session';

import type { MusingContext } from './musing-prompts';
import type { NotebookEntry } from './notebook';

/** One thing that a servant does alone. */
export interface Musing {
  readonly session: VaultSession;
  readonly servantId: string;
  readonly context: MusingContext;
  readonly now: number;
  /** Of the notebook entry that may come of it, and of the poem. */
  readonly id: string;
  readonly ask: (prompt: string) => Promise<string>;
  /** The same, but what fails counts as an empty reply. */
  readonly tryToAsk: (prompt: string) => Promise<string>;
}

type Made = Pick<
  NotebookEntry,
  'act' | 'title' | 'text' | 'path' | 'url' | 'query' | 'upto' | 'share'
>;

/** Nothing was there to begin with, which is no attempt. Null means that nothing came of one. */
export const notBegun = 'not begun';
export type Outcome = Made | null | typeof notBegun;
