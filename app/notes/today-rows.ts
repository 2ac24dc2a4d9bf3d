import { dayInFigures, minutesToClock, parseDayKey } from '~/grammar/days';
import type { PlacedQuest } from '~/grammar/projects';
import { isPastDue } from '~/grammar/quest-dates';

import { dayOccurrences, type CalendarLine } from './calendar/occurrences';
import type { VaultQuests } from './quests/placed-lines';
import type { FreshQuests } from './quests/quest-actions';
import { isBegunQuest, isLiveQuest, isOpenQuest } from './quests/quest-order';
import { lateWord } from './row-names';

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

type TodayRow = TodayTitle | TodayItem;

/** The list of a day. Quests that were pressed a moment ago stand where they did. */
export function todayRows(
  { quests, schedules }: Pick<VaultQuests, 'quests' | 'schedules'>,
  fresh: FreshQuests,
  today: string,
): readonly TodayRow[] {
  const asWas = (quest: PlacedQuest) => fresh.get(quest.lastingKey) ?? quest;
  const live = quests.filter(isLiveQuest);
  const begun = live.filter((quest) => isBegunQuest(asWas(quest)));
  const late = live.filter((quest) => isOpenQuest(asWas(quest)) && isPastDue(quest, today));
  const others = live.filter((quest) => !isBegunQuest(asWas(quest)));
  const due = dayOccurrences([...others, ...schedules.filter(isLiveQuest)], parseDayKey(today));
  const withDay = (item: CalendarLine) => [item, whenOf(item, today)] as const;
  return [
    ...group('진행 중', begun.map(withDay)),
    ...group(lateWord, late.map(withDay), true),
    ...group(
      '오늘',
      due.map(({ source, start }) => [source, start === null ? null : minutesToClock(start)]),
    ),
  ];
}

/** A quest may be begun or late, and fall on the day as well. */
const group = (
  title: string,
  items: readonly (readonly [item: CalendarLine, note: string | null])[],
  late = false,
): readonly TodayRow[] => {
  const rows = items.map(([item, note]) => ({
    key: `${title}/${item.lastingKey}`,
    item,
    note,
    late,
  }));
  return rows.length === 0 ? [] : [{ key: title, title }, ...rows];
};

/** An hour is one of today. Another day is named instead. */
const whenOf = ({ date, time, repeat }: CalendarLine, today: string): string | null =>
  date === null || date === today || repeat !== null ? time : dayInFigures(date, today);
