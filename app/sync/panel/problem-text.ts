import type { SyncProblem } from '../engine/sync-types';

/** Which file is left out, and why. */
export const problemText = ({ path, text }: SyncProblem): string =>
  text.includes(path) ? text : `${path} — ${text}`;
