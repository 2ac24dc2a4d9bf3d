import { minute } from '~/base/durations';

let lastTold = -Infinity;

/** The database can't be used for a while. Whoever asked may ask again. */
export class DatabaseAway extends Error {}

/** Notes a failure for whoever runs the site; of a database that is away, a line a minute. */
export function noteFailure(error: unknown): void {
  if (!(error instanceof DatabaseAway)) {
    console.error(error);
    return;
  }
  const now = performance.now();
  if (now - lastTold < minute) return;
  lastTold = now;
  console.error(`The database can't be used now: ${error.message}`);
}
