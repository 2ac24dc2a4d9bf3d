import { startHearing } from './heard-music';
import { startWritingSense } from './writing-sense';

/** Lets servants follow what only shows while it happens: music, and what the user writes. */
export function startSenses(): () => void {
  const stops = [startHearing(), startWritingSense()];
  forgetOlderRecords();
  return () => stops.forEach((stop) => stop());
}

function forgetOlderRecords(): void {
  try {
    localStorage.removeItem('vesk:servant-screen');
    localStorage.removeItem('vesk-servant-together-v1');
  } catch {
    // A storage that can't be reached holds nothing.
  }
}
