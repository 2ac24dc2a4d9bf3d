import { byKorean } from '~/base/sorting';
import { clockToMinutes, toDayKey } from '~/grammar/days';
import type { PlacedQuest, PlacedSchedule } from '~/grammar/projects';
import { repeatsOn } from '~/grammar/quest-dates';
import type { QuestStatus } from '~/grammar/list-lines';

/** A line that the calendar can show. */
export type CalendarLine = PlacedQuest | PlacedSchedule;

export const isQuest = (item: CalendarLine): item is PlacedQuest => 'status' in item;

/** A span of a day in minutes since midnight. */
export interface DaySpan {
  readonly start: number;
  readonly end: number;
}

/** A line on one of its days. */
export interface CalendarOccurrence {
  readonly key: string;
  /** "YYYY-MM-DD" */
  readonly day: string;
  /** Minutes since midnight; null for what takes the whole day. */
  readonly start: number | null;
  readonly end: number | null;
  /** It began on a day before. */
  readonly continues: boolean;
  /** Null for a plan. */
  readonly status: QuestStatus | null;
  readonly source: CalendarLine;
}

export type TimedOccurrence = CalendarOccurrence & DaySpan;

export const isTimed = (one: CalendarOccurrence): one is TimedOccurrence => one.start !== null;

export const dayLength = 1_440;
/** How long something takes that says only when it begins. */
export const usualLength = 60;

/**
 * Whether something that ends at an earlier time than it begins goes on after midnight, as from 22:00
 * to 2:00. From 14:00 to 13:00 would take almost a day: that is a slip.
 */
export const endsNextDay = (start: number, end: number): boolean =>
  end < start && end + dayLength - start <= dayLength / 2;

/** When on its day something takes place; null without a time that a clock can show. */
export function daySpan({ time, endTime }: Pick<CalendarLine, 'time' | 'endTime'>): DaySpan | null {
  const start = clockToMinutes(time);
  if (start === null || start >= dayLength) return null;
  const end = endTime === null ? start + usualLength : endOfClock(endTime);
  if (endsNextDay(start, end)) return { start, end: dayLength };
  return { start, end: Math.min(end > start ? end : start + 30, dayLength) };
}

/** The end of a day is written "23:59". */
const endOfClock = (clock: string): number =>
  clock === '23:59' ? dayLength : clockToMinutes(clock);

/** What of the lines may fall on some days, the first and the last included: in a large vault, few do. */
export const linesBetween = (
  items: readonly CalendarLine[],
  first: string,
  last: string,
): readonly CalendarLine[] =>
  items.filter(
    ({ date, end, repeat }) =>
      repeat !== null || (date !== null && date <= last && (end ?? date) >= first),
  );

interface DayIndex {
  readonly byDay: ReadonlyMap<string, readonly CalendarLine[]>;
  /** What lasts several days. */
  readonly ranges: readonly CalendarLine[];
  readonly repeating: readonly CalendarLine[];
}

// A month asks for 42 days of the same lines, and most lines have a day of their own.
const indexes = new WeakMap<readonly CalendarLine[], DayIndex>();

function indexOf(items: readonly CalendarLine[]): DayIndex {
  const known = indexes.get(items);
  if (known) return known;
  const byDay = new Map<string, CalendarLine[]>();
  const ranges: CalendarLine[] = [];
  const repeating: CalendarLine[] = [];
  for (const item of items) {
    const { date, end, repeat } = item;
    if (repeat !== null) repeating.push(item);
    else if (date === null) continue;
    else if (end !== null && end > date) ranges.push(item);
    else if (!byDay.get(date)?.push(item)) byDay.set(date, [item]);
  }
  const index = { byDay, ranges, repeating };
  indexes.set(items, index);
  return index;
}

/** What of these lines falls on the date, in the order of the day. The array must not change later. */
export function dayOccurrences(items: readonly CalendarLine[], date: Date): CalendarOccurrence[] {
  const { byDay, ranges, repeating } = indexOf(items);
  const day = toDayKey(date);
  const occurrence = (source: CalendarLine, span: DaySpan | null): CalendarOccurrence => ({
    key: `${source.mark}@${day}`,
    day,
    start: span?.start ?? null,
    end: span?.end ?? null,
    continues: source.repeat === null && source.date !== null && source.date < day,
    status: isQuest(source) ? source.status : null,
    source,
  });
  const covers = ({ date: first, end: last }: CalendarLine) =>
    first !== null && last !== null && first <= day && day <= last;
  return [
    ...ranges.filter(covers).map((item) => occurrence(item, null)),
    ...(byDay.get(day) ?? []).map((item) => occurrence(item, daySpan(item))),
    ...repeating
      .filter((item) => repeatsOn(item, date))
      .map((item) => occurrence(item, daySpan(item))),
  ].sort(inDayOrder);
}

const inDayOrder = (a: CalendarOccurrence, b: CalendarOccurrence): number =>
  (a.start ?? -1) - (b.start ?? -1) ||
  (a.end ?? 0) - (b.end ?? 0) ||
  byKorean(a.source.title, b.source.title);
