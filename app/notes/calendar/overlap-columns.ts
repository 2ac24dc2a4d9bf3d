import { isTimed, type CalendarOccurrence, type TimedOccurrence } from './occurrences';

export interface BlockPlace {
  readonly item: TimedOccurrence;
  /** Counted from 0. */
  readonly col: number;
  /** How many columns share the width there. */
  readonly cols: number;
}

/** Puts what overlaps on a day side by side; things without a time are left out. */
export function overlapColumns(occurrences: readonly CalendarOccurrence[]): BlockPlace[] {
  const timed = occurrences.filter(isTimed).sort((a, b) => a.start - b.start || b.end - a.end);
  const places: BlockPlace[] = [];
  let cluster: Omit<BlockPlace, 'cols'>[] = [];
  let latest = -1;
  const close = () => {
    const cols = Math.max(...cluster.map(({ col }) => col)) + 1;
    places.push(...cluster.map((place) => ({ ...place, cols })));
    cluster = [];
  };
  for (const item of timed) {
    if (item.start >= latest) close();
    const taken = cluster.filter((other) => other.item.end > item.start).map(({ col }) => col);
    let col = 0;
    while (taken.includes(col)) col++;
    cluster.push({ item, col });
    latest = Math.max(latest, item.end);
  }
  close();
  return places;
}
