import { questParentKey, type PlacedQuest, type ProjectInfo } from '~/grammar/projects';

import type { ProjectThreads } from '../project-threads';
import {
  groupByProject,
  questPathOrder,
  questRoots,
  type QuestChildren,
} from '../quests/quest-order';

export interface SideContent {
  /** As the user arranged them. */
  readonly projects: readonly ProjectInfo[];
  readonly quests: readonly PlacedQuest[];
  readonly children: QuestChildren;
  readonly threads: ProjectThreads;
  /** The types that are folded, as `typeKey` names them. */
  readonly folded: readonly string[];
  readonly search: string;
}

/** The head of a part of the panel: a project, or what belongs to none. */
interface PartHead {
  readonly kind: 'part';
  readonly name: string;
  readonly project: string | null;
}

interface TypeHead {
  readonly kind: 'type';
  readonly name: string;
  readonly project: string;
  readonly isOpen: boolean;
}

interface QuestLeaf {
  readonly kind: 'quest';
  readonly quest: PlacedQuest;
  readonly depth: number;
}

export interface SideRow {
  readonly key: string;
  readonly shows: PartHead | TypeHead | QuestLeaf;
  /** The thread that binds the rows of a project. */
  readonly thread: number | undefined;
  /** The row's place in its part of the panel. */
  readonly at: number;
}

export const typeKey = (project: string, type: string): string => `p:${project}/${type}`;

/** Text as searches compare it. Folder names may come with their Hangul taken apart. */
export const foldForSearch = (text: string): string => text.normalize().toLocaleLowerCase('ko');

/** The rows of the side panel: what is in use, or what was put away. */
export function sideRows(content: SideContent, archive: boolean): readonly SideRow[] {
  const search = foldForSearch(content.search.trim());
  const shown = content.quests.filter(({ archived }) => archived === archive);
  const byProject = groupByProject(search === '' ? shown : findQuests(shown, search));

  const parts = content.projects
    .filter(({ name, archived }) => (archive ? archived || byProject.has(name) : !archived))
    .filter(({ name }) => byProject.has(name) || foldForSearch(name).includes(search))
    .map(({ name, types }) => {
      const head: PartHead = { kind: 'part', name, project: name };
      return partRows(head, archive ? [] : types, byProject.get(name), content);
    });
  const others = byProject.get(null);
  if (others || (!archive && search === '')) {
    const name = archive ? '프로젝트 없음' : 'Inbox';
    const rows = partRows({ kind: 'part', name, project: null }, [], others, content);
    parts.splice(archive ? parts.length : 0, 0, rows);
  }
  return parts.flat();
}

/** The quests that hold the text, and those that they are part of. */
function findQuests(quests: readonly PlacedQuest[], search: string): readonly PlacedQuest[] {
  const found = new Set<string | null>();
  // Parts stand below what they are part of.
  for (const quest of quests.toReversed()) {
    const text = `${quest.title} ${quest.project ?? ''} ${quest.type ?? ''}`;
    if (!found.has(quest.key) && !foldForSearch(text).includes(search)) continue;
    found.add(quest.key).add(questParentKey(quest));
  }
  return quests.filter(({ key }) => found.has(key));
}

function partRows(
  head: PartHead,
  types: readonly string[],
  quests: readonly PlacedQuest[] = [],
  { children, threads, folded, search }: SideContent,
): readonly SideRow[] {
  const part = head.project ?? '';
  const thread = threads.get(head.project);
  const rows: SideRow[] = [];
  const push = (key: string, shows: SideRow['shows']) =>
    rows.push({ key, shows, thread, at: rows.length });
  const addAll = (own: readonly PlacedQuest[], listKey: string) => {
    const add = (quest: PlacedQuest, depth: number) => {
      // The same quest may stand under its type and, as a part of another one, elsewhere.
      push(`${listKey}/${quest.key}`, { kind: 'quest', quest, depth });
      for (const child of children.get(quest.key) ?? []) add(child, depth + 1);
    };
    for (const quest of questRoots(own, children).toSorted(questPathOrder)) add(quest, 0);
  };
  const partKey = `part:${part}`;
  push(partKey, head);
  const untyped = quests.filter(({ type }) => type === null || !types.includes(type));
  addAll(untyped, partKey);
  for (const name of types) {
    const own = quests.filter(({ type }) => type === name);
    const isSearch = search.trim() !== '';
    if (isSearch && own.length === 0) continue;
    const key = typeKey(part, name);
    const isOpen = isSearch || !folded.includes(key);
    push(key, { kind: 'type', name, project: part, isOpen });
    if (isOpen) addAll(own, key);
  }
  return rows;
}
