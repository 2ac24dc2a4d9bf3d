import { questParentKey, type PlacedQuest } from '~/grammar/projects';

import type { FreshQuests } from '../quests/quest-actions';
import {
  familyRows,
  groupQuests,
  isBegunQuest,
  isOpenQuest,
  questChildrenMap,
  questRoots,
  questSort,
  type QuestChildren,
} from '../quests/quest-order';
import type { BookChoice } from './book-view';
import { planBook, type BookFrame, type QuestGroup } from './quest-groups';

interface TitleRow {
  readonly key: string;
  readonly group: QuestGroup;
}

interface QuestRow extends TitleRow {
  readonly quest: PlacedQuest;
  /** All quests by what they are part of. */
  readonly kids: QuestChildren;
  readonly depth: number;
  /** The first one after those that are being worked on. */
  readonly isApart: boolean;
}

/** A line of the quest book: the title of a group, or a quest in it. */
export type BookRow = TitleRow | QuestRow;

/** The rows of a view. Quests that were pressed a moment ago stand where they did. */
export function bookRows(
  quests: readonly PlacedQuest[],
  fresh: FreshQuests,
  choice: BookChoice,
  frame: BookFrame,
): readonly BookRow[] {
  const { groups, groupOf, leading } = planBook(choice, frame);
  const kids = questChildrenMap(quests);
  const asWas = (quest: PlacedQuest) => fresh.get(quest.lastingKey) ?? quest;
  const isBegun = (quest: PlacedQuest) => isBegunQuest(asWas(quest));
  const open = new Set<string | null>(
    quests.filter((quest) => isOpenQuest(asWas(quest))).map(({ key }) => key),
  );
  const byGroup = groupQuests(quests, (quest) =>
    groupOf({
      quest,
      isOpen: open.has(quest.key),
      isBegun: isBegun(quest),
      isFinished: !open.has(quest.key) && !open.has(questParentKey(quest)),
    }),
  );
  if (leading && !byGroup.has(leading)) return [];
  return groups.flatMap((group, place): readonly BookRow[] => {
    const roots = questRoots(byGroup.get(group) ?? [], kids);
    if (roots.length === 0 && !group.archived) return [];
    const inOrder =
      group.tone === 'done' ? roots : roots.toSorted((a, b) => questSort(asWas(a), asWas(b)));
    const rows = inOrder.flatMap((root, at) => {
      const before = inOrder[at - 1];
      const isApart = before !== undefined && isBegun(before) && !isBegun(root);
      // A quest may stand in one group by itself and in another one as a part.
      return familyRows(root, kids, (quest, depth) => ({
        key: `${place}/${quest.lastingKey}`,
        group,
        quest,
        kids,
        depth,
        isApart: isApart && depth === 0,
      }));
    });
    return [{ key: `${place}`, group }, ...rows];
  });
}
