import type { QuestStatus } from '~/grammar/list-lines';
import { isArchivedPath } from '~/grammar/places';
import type { PlacedQuest, PlacedSchedule } from '~/grammar/projects';

const normalized = (title: string) => title.toLowerCase().replace(/[\s·,.!?'"`()[\]{}~\-_/]/g, '');

/** The items of that title, or where there are none, those whose title holds it or stands in it. */
export function matchTitles<Item extends { readonly title: string }>(
  items: readonly Item[],
  target: string,
): readonly Item[] {
  const wanted = normalized(target);
  if (wanted === '') return [];
  const same = items.filter(({ title }) => normalized(title) === wanted);
  if (same.length > 0) return same;
  return items.filter((item) => {
    const title = normalized(item.title);
    return title.includes(wanted) || (title.length >= 2 && wanted.includes(title));
  });
}

/** The quests in use that can be meant when one is to get this status. */
export const findQuests = (
  quests: readonly PlacedQuest[],
  target: string,
  status: QuestStatus,
): readonly PlacedQuest[] =>
  matchTitles(
    quests.filter(
      (quest) =>
        !isArchivedPath(quest.path) &&
        (status === 'doing' ? quest.status === 'todo' : quest.status !== status),
    ),
    target,
  );

export const findSchedules = (
  schedules: readonly PlacedSchedule[],
  target: string,
  earliest: string,
): readonly PlacedSchedule[] =>
  matchTitles(
    schedules.filter(({ repeat, date }) => repeat !== null || (date !== null && date >= earliest)),
    target,
  );
