import { joinStops } from '~/base/join-stops';

import { startHearing } from './heard-music';
import { startWritingSense } from './writing-sense';

/** Lets servants follow what only shows while it happens: music, and what the user writes. */
export function startSenses(): () => void {
  const stops = [startHearing(), startWritingSense()];
  forgetOlderRecords();
  return joinStops(stops);
}

function forgetOlderRecords(): void {
  try {
    localStorage.removeItem('vesk:servant-screen');
    localStorage.removeItem('vesk-servant-together-v1');
  } catch {
    // A storage that can't be reached holds nothing.
  }
}
