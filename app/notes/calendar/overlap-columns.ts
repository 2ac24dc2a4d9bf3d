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
  /** When each column is free again. */
  let ends: number[] = [];
  const close = () => {
    for (const place of cluster) places.push({ ...place, cols: ends.length });
    cluster = [];
    ends = [];
  };
  for (const item of timed) {
    if (ends.every((end) => end <= item.start)) close();
    const free = ends.findIndex((end) => end <= item.start);
    const col = free < 0 ? ends.length : free;
    ends[col] = item.end;
    cluster.push({ item, col });
  }
  close();
  return places;
}
