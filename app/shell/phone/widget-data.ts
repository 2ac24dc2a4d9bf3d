import { addDays, minutesToClock, minutesToEndClock, toDayKey } from '~/grammar/days';
import { plainTitle } from '~/grammar/line-marks';
import type { PlacedQuest } from '~/grammar/projects';
import { isPastEnd } from '~/grammar/quest-dates';
import {
  dayOccurrences,
  isQuest,
  type CalendarLine,
  type CalendarOccurrence,
} from '~/notes/calendar/occurrences';

/** A quest or plan as the phone's widgets know it. */
interface WidgetItem {
  /** When it begins and ends, as "HH:MM". */
  readonly s: string | null;
  readonly e: string | null;
  readonly t: string;
  /** It is a quest. */
  readonly q: 0 | 1;
  /** It is done. */
  readonly d: 0 | 1;
  /** Its scroll, the number of its line there, and the line. */
  readonly p: string;
  readonly l: number;
  readonly w: string;
  /** It repeats. */
  readonly r?: 1;
  /** The day that a late quest was meant for, as "MM-DD". */
  readonly o?: string;
}

type DayLists = Readonly<Record<string, readonly WidgetItem[]>>;

/** What the widgets draw: the coming days, and the marks of a month's days. */
interface WidgetData {
  readonly v: 1;
  readonly at: number;
  readonly days: DayLists;
  /** 1 for a plan, 2 for an open quest, 3 for both. */
  readonly marks: Readonly<Record<string, number>>;
}

const longestData = 100_000;

/** The data of the coming two weeks; of one, with fewer items, when that would be too much. */
export function phoneWidgetData(lines: readonly CalendarLine[], now: Date): WidgetData {
  const live = lines.filter((line) => !line.archived);
  const rest = { v: 1, at: now.getTime(), marks: marksOf(live, now) } as const;
  const full = { ...rest, days: comingDays(live, now, 14, 12) };
  if (JSON.stringify(full).length <= longestData) return full;
  return { ...rest, days: comingDays(live, now, 7, 6) };
}

function comingDays(
  lines: readonly CalendarLine[],
  now: Date,
  count: number,
  mostItems: number,
): DayLists {
  const today = toDayKey(now);
  const late = lines
    .filter(isQuest)
    .filter((quest) => quest.status !== 'done' && isPastEnd(quest, today));
  const days = Array.from({ length: count }, (_day, ahead) => addDays(now, ahead));
  return Object.fromEntries(
    days.map((date, ahead) => {
      const items = dayOccurrences(lines, date).map(occurrenceItem);
      const all = ahead === 0 ? [...late.map(lateItem), ...items] : items;
      return [toDayKey(date), all.slice(0, mostItems)];
    }),
  );
}

const shortTitle = (title: string): string => Array.from(plainTitle(title)).slice(0, 80).join('');

const lateItem = ({ title, path, line, raw, date }: PlacedQuest): WidgetItem => ({
  s: null,
  e: null,
  t: shortTitle(title),
  q: 1,
  d: 0,
  p: path,
  l: line,
  w: raw,
  ...(date !== null && { o: date.slice(5) }),
});

function occurrenceItem(occurrence: CalendarOccurrence): WidgetItem {
  const { start, end, continues, status, source } = occurrence;
  const { title, path, line, raw, repeat } = source;
  return {
    s: start === null ? null : minutesToClock(start),
    e: end === null ? null : minutesToEndClock(end),
    t: (continues ? '… ' : '') + shortTitle(title),
    q: status === null ? 0 : 1,
    d: status === 'done' ? 1 : 0,
    p: path,
    l: line,
    w: raw,
    ...(repeat !== null && { r: 1 }),
  };
}

/** From the first day of the month before to the last of the month after next. */
function marksOf(lines: readonly CalendarLine[], now: Date): WidgetData['marks'] {
  const marks: Record<string, number> = {};
  const end = new Date(now.getFullYear(), now.getMonth() + 3, 1);
  let date = new Date(now.getFullYear(), now.getMonth() - 1, 1);
  for (; date < end; date = addDays(date, 1)) {
    let mark = 0;
    for (const { status } of dayOccurrences(lines, date)) {
      if (status === null) mark |= 1;
      else if (status !== 'done') mark |= 2;
    }
    if (mark > 0) marks[toDayKey(date)] = mark;
  }
  return marks;
}
