import type { Fields } from '~/base/fields';
import { phoneShell } from '~/base/phone-door';

/**
 * Makes a function that hands the phone shell what it doesn't have yet. `meaning` tells whether
 * something is new, where that is not the whole input. What failed is sent again with the next call.
 */
export function phoneFeed(action: string): (input: Fields, meaning?: unknown) => Promise<void> {
  let sent = '';
  let isKnown = true;
  return async (input, meaning = input) => {
    const text = JSON.stringify(meaning);
    if (text === sent || !isKnown) return;
    sent = text;
    try {
      await phoneShell()?.request(action, input);
    } catch (error) {
      if (sent === text) sent = '';
      // An older shell learns nothing new as long as the page lives.
      if (error instanceof Error && error.message.includes('지원하지 않는')) isKnown = false;
    }
  };
}
