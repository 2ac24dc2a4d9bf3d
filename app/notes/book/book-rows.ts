import type { PlacedQuest } from '~/grammar/projects';

import type { QuestChildren } from '../quests/quest-order';
import type { QuestGroup } from './quest-groups';

interface TitleRow {
  readonly key: string;
  readonly group: QuestGroup;
}

interface QuestRow extends TitleRow {
  readonly quest: PlacedQuest;
  readonly depth: number;
  /** The first one after those that are being worked on. */
  readonly isApart: boolean;
}

/** A line of the quest book: the title of a group, or a quest in it. */
export type BookRow = TitleRow | QuestRow;

/** The groups as one list, each quest followed by what is part of it. */
export function bookRows(
  groups: readonly QuestGroup[],
  children: QuestChildren,
): readonly BookRow[] {
  const rows: BookRow[] = [];
  const titles = new Set<string>();
  for (const group of groups) {
    // A project may be called "Inbox", and a type "완료".
    const groupKey = titles.has(group.title) ? `${group.title}*` : group.title;
    titles.add(group.title);
    // A quest may stand in one group by itself and in another one as a part.
    const add = (quest: PlacedQuest, depth: number, isApart: boolean) => {
      rows.push({ key: `${groupKey}/${quest.key}`, group, quest, depth, isApart });
      for (const child of children.get(quest.key) ?? []) add(child, depth + 1, false);
    };
    rows.push({ key: groupKey, group });
    group.quests.forEach((quest, index) => add(quest, 0, index > 0 && index === group.begun));
  }
  return rows;
}
