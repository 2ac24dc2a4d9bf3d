import { clamp } from '~/base/numbers';
import { byKorean } from '~/base/sorting';
import { clockToMinutes } from '~/grammar/days';
import type { PlacedQuest, QuestPlacement } from '~/grammar/projects';

/** A quest's key → the quests that are directly part of it. */
export type QuestChildren = ReadonlyMap<string, readonly PlacedQuest[]>;

type Order = (a: PlacedQuest, b: PlacedQuest) => number;

const priorities = ['높음', '보통', '낮음', null] as const;

const byPriority: Order = (a, b) => priorities.indexOf(a.priority) - priorities.indexOf(b.priority);

/** By scroll, and in a scroll as written. */
const questPathOrder: Order = (a, b) =>
  a.path === b.path ? a.line - b.line : byKorean(a.path, b.path);

/**
 * What to do first, the lesser first: begun, important, early; without a day or time last. Among equals
 * `questPathOrder` decides.
 */
export function questRank({ status, priority, date, time }: PlacedQuest): number {
  const place = priorities.indexOf(priority) + (status === 'doing' ? 0 : priorities.length);
  const day = date === null ? noDay : dayNumber(date);
  return (place * (noDay + 1) + day) * (noTime + 1) + (clockToMinutes(time) ?? noTime);
}

/** It lies in 2238. */
const noDay = 99_999;
const noTime = 24 * 60;

/** Later days have a higher one, without being counted. */
function dayNumber(date: string): number {
  const [year = 0, month = 0, day = 0] = date.split('-').map(Number);
  return clamp(((year - 1970) * 12 + month) * 31 + day, 0, noDay - 1);
}

export const isBegunRank = (rank: number): boolean =>
  rank < priorities.length * (noDay + 1) * (noTime + 1);

/** For quests without a day: the important ones first. */
export const trayOrder: Order = (a, b) => byPriority(a, b) || questPathOrder(a, b);

export const isOpenQuest = ({ status }: PlacedQuest): boolean => status !== 'done';

export const isLiveQuest = ({ archived }: QuestPlacement): boolean => !archived;

/** The quests in their order, by what `keyOf` says of each. */
export function groupQuests<Key>(
  quests: readonly PlacedQuest[],
  keyOf: (quest: PlacedQuest) => Key,
): ReadonlyMap<Key, readonly PlacedQuest[]> {
  const groups = new Map<Key, PlacedQuest[]>();
  for (const quest of quests) {
    const key = keyOf(quest);
    const group = groups.get(key);
    if (group) group.push(quest);
    else groups.set(key, [quest]);
  }
  return groups;
}

/** The quests of a list that are not part of another one in it, however deep. */
export function questRoots(
  quests: readonly PlacedQuest[],
  children: QuestChildren,
): readonly PlacedQuest[] {
  if (children.size === 0) return quests;
  const covered = new Set<PlacedQuest>();
  const cover = ({ key }: PlacedQuest) => {
    for (const child of children.get(key) ?? []) {
      if (covered.has(child)) continue;
      covered.add(child);
      cover(child);
    }
  };
  quests.forEach(cover);
  return quests.filter((quest) => quest.parent === null || !covered.has(quest));
}

const familiesOf = new WeakMap<readonly PlacedQuest[], QuestChildren>();

/**
 * Finds the parts of quests, which are given scroll by scroll as the index has them. The same list
 * gives the same map.
 */
export function questChildrenMap(quests: readonly PlacedQuest[]): QuestChildren {
  const known = familiesOf.get(quests);
  if (known) return known;
  const children = new Map<string, PlacedQuest[]>();
  // Found by line number: to make the parent's key anew for every quest would take longer than the rest.
  const keys = new Map<number, string>();
  let scroll = '';
  for (const quest of quests) {
    if (quest.path !== scroll) keys.clear();
    scroll = quest.path;
    keys.set(quest.line, quest.key);
    const key = quest.parent === null ? undefined : keys.get(quest.parent);
    if (key === undefined) continue;
    const siblings = children.get(key);
    if (siblings) siblings.push(quest);
    else children.set(key, [quest]);
  }
  familiesOf.set(quests, children);
  return children;
}

/** A quest and all that is part of it, each followed by its own parts, as rows of a list. */
export const familyRows = <Row>(
  quest: PlacedQuest,
  children: QuestChildren,
  row: (quest: PlacedQuest, depth: number) => Row,
  depth = 0,
): readonly Row[] => [
  row(quest, depth),
  ...(children.get(quest.key) ?? []).flatMap((child) =>
    familyRows(child, children, row, depth + 1),
  ),
];

/** The lines of all that is part of a quest, however deep, as they are written. */
export const questChildLines = ({ key }: PlacedQuest, children: QuestChildren): readonly string[] =>
  (children.get(key) ?? []).flatMap((child) => [child.raw, ...questChildLines(child, children)]);
