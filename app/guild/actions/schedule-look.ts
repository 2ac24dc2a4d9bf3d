import { addDays, daysBetween, parseDayKey, toDayKey, weekdayLetters } from '~/grammar/days';
import { isArchivedPath } from '~/grammar/places';
import { repeatsOn } from '~/grammar/quest-dates';
import { vaultQuests } from '~/notes/quests/placed-lines';

import type { WhenReading } from '../words/when-phrases';

/** "3/5(수)" for a "YYYY-MM-DD" day. */
export function dayLabel(day: string): string {
  const date = parseDayKey(day);
  return `${date.getMonth() + 1}/${date.getDate()}(${weekdayLetters[date.getDay()]})`;
}

const span = (time: string, end: string | null) => (end === null ? time : `${time}-${end}`);

/** How a time follows a day: " 15:00-16:00", or nothing without one. */
export const timeRange = (time: string | null, end: string | null): string =>
  time === null ? '' : ` ${span(time, end)}`;

interface ListedItem {
  readonly day: string;
  readonly title: string;
  readonly time: string | null;
  readonly endTime: string | null;
  readonly isQuest: boolean;
}

const mostDays = 31;
const mostLines = 14;

/** The plans and open quests of the days that a message asks for, else of today. */
export function lookUpSchedule({ from, to, date }: WhenReading, now: number): string {
  const today = toDayKey(now);
  const first = from ?? date ?? today;
  const count = Math.min(daysBetween(first, to ?? date ?? today) + 1, mostDays);
  const days = Array.from({ length: count }, (_, index) =>
    toDayKey(addDays(parseDayKey(first), index)),
  );
  const { quests, schedules } = vaultQuests();
  const planned = schedules.flatMap((item) =>
    days
      .filter((day) => (item.repeat ? repeatsOn(item, parseDayKey(day)) : item.date === day))
      .map((day) => ({ ...item, day, isQuest: false })),
  );
  const due = quests
    .filter(({ status, path, due: mark }) => status !== 'done' && mark && !isArchivedPath(path))
    .map((quest) => ({ ...quest, day: quest.end ?? quest.date ?? '', isQuest: true }));
  return scheduleListText([...planned, ...due], days);
}

/** A line for each day that has something, plans before quests. */
function scheduleListText(items: readonly ListedItem[], days: readonly string[]): string {
  const orderOf = ({ isQuest, time }: ListedItem) => `${isQuest ? 1 : 0}${time ?? '~'}`;
  const lines = days.flatMap((day) => {
    const texts = items
      .filter((item) => item.day === day)
      .toSorted((a, b) => (orderOf(a) < orderOf(b) ? -1 : Number(orderOf(a) > orderOf(b))))
      .map(({ title, time, endTime, isQuest }) => {
        if (isQuest) return `할 일 ${title}`;
        return time === null ? title : `${span(time, endTime)} ${title}`;
      });
    return texts.length > 0 ? [`${dayLabel(day)} — ${texts.join(' · ')}`] : [];
  });
  if (lines.length > 0) return lines.slice(0, mostLines).join('\n');
  const ends = new Set([days.at(0), days.at(-1)].flatMap((day) => (day ? [dayLabel(day)] : [])));
  return `${[...ends].join(' ~ ')} 에 적힌 일정 · 할 일이 없다.`;
}
