import { questParentKey, type PlacedQuest, type ProjectInfo } from '~/grammar/projects';

import type { ProjectThreads } from '../project-threads';
import {
  familyRows,
  groupQuests,
  questChildrenMap,
  questPathOrder,
  questRoots,
} from '../quests/quest-order';

interface SideFrame {
  /** As the user arranged them. */
  readonly projects: readonly ProjectInfo[];
  readonly threads: ProjectThreads;
  readonly search: string;
  /** Shows what was put away instead of what is in use. */
  readonly archive: boolean;
  /** The types whose quests are not shown, as `typeKey` names them. */
  readonly folded: readonly string[];
}

/** A part of the panel: a project, or what belongs to none. */
export interface SidePart {
  readonly name: string;
  readonly project: string | null;
  /** The thread that binds its rows. */
  readonly thread: number | undefined;
  /** It is shown without quests, too. */
  readonly stays: boolean;
  /** Those that have lists of their own. */
  readonly types: readonly string[];
}

interface PartHead {
  readonly kind: 'part';
}

interface TypeHead {
  readonly kind: 'type';
  readonly type: string;
  readonly isOpen: boolean;
}

interface QuestLeaf {
  readonly kind: 'quest';
  readonly quest: PlacedQuest;
  readonly depth: number;
  /** That of the row in the whole tree, from 1. */
  readonly level: number;
}

export interface SideRow {
  readonly key: string;
  readonly part: SidePart;
  readonly shows: PartHead | TypeHead | QuestLeaf;
}

export const typeKey = (project: string, type: string): string => `p:${project}/${type}`;

/** Text as searches compare it. Folder names may come with their Hangul taken apart. */
export const foldForSearch = (text: string): string => text.normalize().toLocaleLowerCase('ko');

/** The rows of the side panel. */
export function sideRows(quests: readonly PlacedQuest[], frame: SideFrame): readonly SideRow[] {
  const { archive, folded } = frame;
  const search = foldForSearch(frame.search.trim());
  const kids = questChildrenMap(quests);
  const shown = findQuests(
    quests.filter(({ archived }) => archived === archive),
    search,
  );
  const byProject = groupQuests(shown, ({ project }) => project);
  return sideParts(frame, search).flatMap((part): readonly SideRow[] => {
    const { project, types, stays } = part;
    const own = byProject.get(project) ?? [];
    if (own.length === 0 && !stays) return [];
    const byType = groupQuests(own, ({ type }) => types.find((name) => name === type) ?? null);
    const rowsOf = (type: string | null, key: string, level: number) =>
      questRoots(byType.get(type) ?? [], kids)
        .toSorted(questPathOrder)
        .flatMap((root) =>
          // The same quest may stand under its type and, as a part of another one, elsewhere.
          familyRows(root, kids, (quest, depth): SideRow => ({
            key: `${key}/${quest.lastingKey}`,
            part,
            shows: { kind: 'quest', quest, depth, level: level + depth },
          })),
        );
    const key = `part:${project ?? ''}`;
    return [
      { key, part, shows: { kind: 'part' } },
      ...rowsOf(null, key, 2),
      ...types.flatMap((type): readonly SideRow[] => {
        const listKey = typeKey(part.name, type);
        const isOpen = search !== '' || !folded.includes(listKey);
        if (search !== '' && !byType.has(type)) return [];
        const head = { key: listKey, part, shows: { kind: 'type', type, isOpen } } as const;
        return [head, ...(isOpen ? rowsOf(type, listKey, 3) : [])];
      }),
    ];
  });
}

/** The parts in their order. */
function sideParts({ projects, threads, archive }: SideFrame, search: string): readonly SidePart[] {
  const ofProjects = projects
    .filter(({ archived }) => archive || !archived)
    .map(({ name, types, archived }): SidePart => ({
      name,
      project: name,
      thread: threads.get(name),
      stays: (!archive || archived) && foldForSearch(name).includes(search),
      types: archive ? [] : types,
    }));
  const others: SidePart = {
    name: archive ? '프로젝트 없음' : 'Inbox',
    project: null,
    thread: threads.get(null),
    stays: !archive && search === '',
    types: [],
  };
  return archive ? [...ofProjects, others] : [others, ...ofProjects];
}

/** The quests that hold the text, and those that they are part of. */
function findQuests(quests: readonly PlacedQuest[], search: string): readonly PlacedQuest[] {
  if (search === '') return quests;
  const found = new Set<string | null>();
  // Parts stand below what they are part of.
  for (const quest of quests.toReversed()) {
    const text = `${quest.title} ${quest.project ?? ''} ${quest.type ?? ''}`;
    if (!found.has(quest.key) && !foldForSearch(text).includes(search)) continue;
    found.add(quest.key).add(questParentKey(quest));
  }
  return quests.filter(({ key }) => found.has(key));
}
