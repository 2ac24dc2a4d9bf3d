import { addDays, dayName, weekStartOf } from '~/grammar/days';

import type { CalendarOccurrence } from './occurrences';

export type CalendarMode = 'week' | 'month' | 'agenda';

/** A day with what falls on it. */
export interface ShownDay {
  readonly date: Date;
  /** "YYYY-MM-DD" */
  readonly day: string;
  readonly occurrences: readonly CalendarOccurrence[];
}

const lengths = { week: 7, month: 42, agenda: 14 } as const satisfies Record<CalendarMode, number>;

const monthOf = (date: Date, count = 0) => new Date(date.getFullYear(), date.getMonth() + count, 1);

/** The days that a way of looking shows around the cursor. */
export function shownDays(mode: CalendarMode, cursor: Date): readonly Date[] {
  const first =
    mode === 'agenda' ? cursor : weekStartOf(mode === 'week' ? cursor : monthOf(cursor));
  return Array.from({ length: lengths[mode] }, (_, index) => addDays(first, index));
}

/** Where the cursor stands one page before or after. */
export const turnPage = (mode: CalendarMode, cursor: Date, way: -1 | 1): Date =>
  mode === 'month' ? monthOf(cursor, way) : addDays(cursor, lengths[mode] * way);

export const isSameMonth = (a: Date, b: Date): boolean =>
  monthOf(a).getTime() === monthOf(b).getTime();

/** "2026년 11월", or "11월 1일 – 11월 7일". */
export function daysTitle(mode: CalendarMode, cursor: Date): string {
  if (mode === 'month') return `${cursor.getFullYear()}년 ${cursor.getMonth() + 1}월`;
  const days = shownDays(mode, cursor);
  return [days[0], days.at(-1)].map((day) => day && dayName(day)).join(' – ');
}
