import { minutesToClock, parseDayKey } from '~/grammar/days';
import type { PlacedQuest, PlacedSchedule } from '~/grammar/projects';

import { dayOccurrences, isQuest, type CalendarLine } from './calendar/occurrences';
import { isLiveQuest, isOpenQuest } from './quests/quest-order';

interface TodayTitle {
  readonly key: string;
  readonly title: string;
}

export interface TodayItem {
  readonly key: string;
  readonly item: CalendarLine;
  /** When it is to be done, or was. */
  readonly note: string | null;
  readonly late: boolean;
}

interface TodayContent {
  readonly quests: readonly PlacedQuest[];
  readonly schedules: readonly PlacedSchedule[];
  /** Quests that were finished a moment ago, as they were: until that was seen, they keep their place. */
  readonly fresh: ReadonlyMap<string, PlacedQuest>;
  /** "YYYY-MM-DD" */
  readonly today: string;
}

/** The today view as one list: what was begun, what is late, and what falls on the day. */
export function todayRows(content: TodayContent): readonly (TodayTitle | TodayItem)[] {
  const { quests, schedules, fresh, today } = content;
  const asWas = (quest: PlacedQuest) => (fresh.size > 0 && fresh.get(quest.key)) || quest;
  const isBegun = (item: CalendarLine) => isQuest(item) && asWas(item).status === 'doing';
  const isLate = (quest: PlacedQuest) =>
    isOpenQuest(asWas(quest)) && quest.repeat === null && quest.date !== null && quest.date < today;
  const mayFallOnDay = ({ date, end, repeat }: CalendarLine) =>
    date === today || end !== null || repeat !== null;
  // In a large vault, most lines mean other days: those are left out at once.
  const live = quests.filter(
    (quest) => isLiveQuest(quest) && (mayFallOnDay(quest) || isBegun(quest) || isLate(quest)),
  );
  const plans = schedules.filter((plan) => isLiveQuest(plan) && mayFallOnDay(plan));
  const occurrences = dayOccurrences([...live, ...plans], parseDayKey(today));

  const rows: (TodayTitle | TodayItem)[] = [];
  const addGroup = (
    title: string,
    items: readonly Pick<TodayItem, 'item' | 'note'>[],
    late = false,
  ) => {
    if (items.length > 0) rows.push({ key: title, title });
    for (const { item, note } of items) {
      // What is late may have been begun, or go on today.
      rows.push({ key: `${title}/${item.key}`, item, note, late });
    }
  };
  addGroup(
    '진행 중',
    live.filter(isBegun).map((item) => ({ item, note: item.time })),
  );
  addGroup(
    '기한 지남',
    live.filter(isLate).map((item) => ({ item, note: item.date?.slice(5) ?? null })),
    true,
  );
  addGroup(
    '오늘',
    occurrences
      .filter(({ source }) => !isBegun(source))
      .map(({ source: item, start }) => ({
        item,
        note: start === null ? null : minutesToClock(start),
      })),
  );
  return rows;
}
