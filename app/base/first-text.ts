import { endsInTime } from './patience';

/** Longer than this, in ms, nothing waits for the text. */
const longestOpening = 1_000;

let shown: Promise<unknown> = Promise.resolve();

/** Says that the user waits for a scroll that is about to open. */
export function expectFirstText(isShown: Promise<unknown>): void {
  shown = endsInTime(isShown, longestOpening);
}

/**
 * Completes once the scroll shows that the user was at last, or at once when there is none. Whatever reads many
 * files or records when a vault opens waits for this, or the user would wait for all of it.
 */
export const afterFirstText = (): Promise<unknown> => shown;
