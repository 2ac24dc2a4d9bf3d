import { byCodeUnit, byKorean } from '~/base/sorting';
import { questParentKey, type PlacedQuest, type QuestPlacement } from '~/grammar/projects';

/** A quest's key → the quests that are directly part of it. */
export type QuestChildren = ReadonlyMap<string, readonly PlacedQuest[]>;

type Order = (a: PlacedQuest, b: PlacedQuest) => number;

const priorities = ['높음', '보통', '낮음', null] as const;

const byPriority: Order = (a, b) => priorities.indexOf(a.priority) - priorities.indexOf(b.priority);

/** By scroll, and in a scroll as written. */
export const questPathOrder: Order = (a, b) =>
  a.path === b.path ? a.line - b.line : byKorean(a.path, b.path);

const isDoing = ({ status }: PlacedQuest): number => Number(status === 'doing');
const dayOf = ({ date }: PlacedQuest): string => date ?? '9999';

/** What to do first: begun, important, early. */
export const questSort: Order = (a, b) =>
  isDoing(b) - isDoing(a) ||
  byPriority(a, b) ||
  byCodeUnit(dayOf(a), dayOf(b)) ||
  questPathOrder(a, b);

/** For quests without a day: the important ones first. */
export const trayOrder: Order = (a, b) => byPriority(a, b) || questPathOrder(a, b);

export const isOpenQuest = ({ status }: PlacedQuest): boolean => status !== 'done';

export const isLiveQuest = ({ archived }: QuestPlacement): boolean => !archived;

/** The quests of a list that are not part of another one in it, however deep. */
export function questRoots(
  quests: readonly PlacedQuest[],
  children: QuestChildren,
): readonly PlacedQuest[] {
  const covered = new Set<string>();
  const cover = ({ key }: PlacedQuest) => {
    for (const child of children.get(key) ?? []) {
      if (covered.has(child.key)) continue;
      covered.add(child.key);
      cover(child);
    }
  };
  quests.forEach(cover);
  return quests.filter(({ key }) => !covered.has(key));
}

/** Finds the parts of quests, which are given scroll by scroll as the index has them. */
export function questChildrenMap(quests: readonly PlacedQuest[]): QuestChildren {
  const children = new Map<string, PlacedQuest[]>();
  for (const quest of quests) {
    const key = questParentKey(quest);
    if (key === null) continue;
    const siblings = children.get(key);
    if (siblings) siblings.push(quest);
    else children.set(key, [quest]);
  }
  return children;
}

/** The lines of all that is part of a quest, however deep, as they are written. */
export const questChildLines = ({ key }: PlacedQuest, children: QuestChildren): readonly string[] =>
  (children.get(key) ?? []).flatMap((child) => [child.raw, ...questChildLines(child, children)]);
