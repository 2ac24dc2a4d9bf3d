import type { SongBars } from '../song/song-events';
import { isEvenFeel } from './melody-grid';

/** How far a melody is from one that can be sung: too wide, too jumpy, too still. 0 is without a flaw. */
export function melodyFlaw(bars: SongBars, feel: string): number {
  let flaws = 0;
  let notes = 0;
  const moves: number[] = [];
  for (let bar = 0; bar < bars.length; bar += 4) {
    const phrase = bars.slice(bar, bar + 4).flat();
    if (phrase.length === 0) continue;
    const pitches = phrase.map(({ midi }) => midi);
    const intervals = pitches.slice(1).map((midi, place) => midi - (pitches[place] ?? midi));
    notes += phrase.length;
    moves.push(...intervals);
    flaws += Math.max(0, Math.max(...pitches) - Math.min(...pitches) - 14) * 0.6;
    for (const [place, interval] of intervals.entries()) {
      if (Math.abs(interval) >= 5) flaws += leapFlaw(interval, intervals[place + 1]);
    }
    if (isEvenFeel(feel)) {
      flaws += phrase.filter(({ start, len }) => start % 2 === 1 && len > 1).length;
    }
  }
  if (moves.length === 0) return 0;

  const shareOf = (low: number, high: number) =>
    moves.filter((move) => Math.abs(move) >= low && Math.abs(move) <= high).length / moves.length;
  const steps = shareOf(1, 2);
  const leaps = shareOf(5, Infinity);
  flaws += Math.max(0, 0.55 - steps) * 40 + Math.max(0, steps - 0.8) * 20;
  flaws += Math.max(0, shareOf(0, 0) - 0.3) * 30;
  flaws += Math.max(0, 0.04 - leaps) * 60 + Math.max(0, leaps - 0.18) * 40;
  return (flaws / Math.max(1, notes)) * 10;
}

/** A leap wants a small move back behind it. */
function leapFlaw(leap: number, next: number | undefined): number {
  const isLarge = Math.abs(leap) >= 8;
  const returns = next !== undefined && next * leap < 0 && Math.abs(next) <= 4;
  return (isLarge ? 1.5 : 0) + (returns ? 0 : isLarge ? 2 : 1);
}
