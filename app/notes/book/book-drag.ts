import type { PointerEvent } from 'react';

import { byKorean } from '~/base/sorting';
import { shownTitle } from '~/grammar/line-marks';
import { projectFolder } from '~/grammar/places';
import { questParentKey, type PlacedQuest, type ProjectInfo } from '~/grammar/projects';
import { startListDrag } from '~/ui/list-drag';
import { applyUserOrder, reorderEntries, scrollOrderStore } from '~/vault/scrolls/scroll-order';
import { vaultState } from '~/vault/session';

import { moveQuest, setQuestProject } from '../quests/quest-moves';

// Rows tell by their attributes what they are: a quest by its key, a project or type by the tag that
// a quest gets which is dropped there ('' for the inbox), a project by its name.
const questRows = '.vk-side-projects [data-quest]';
const tagRows = '.vk-side-projects [data-tag]';
const projectRows = '.vk-side-projects [data-project]';

type Run = (action: () => Promise<void>) => void;

interface QuestDrag {
  readonly quests: readonly PlacedQuest[];
  readonly projects: readonly ProjectInfo[];
  /** Carries out the drop, and tells the user when it fails. */
  readonly run: Run;
}

/** Lets a row be dragged beside another quest, or into a project or type. */
export function dragQuest(
  event: PointerEvent,
  quest: PlacedQuest,
  { quests, projects, run }: QuestDrag,
): void {
  startListDrag(event, () => {
    const inside = new Set([quest.key]);
    for (const other of quests) {
      if (inside.has(questParentKey(other) ?? '')) inside.add(other.key);
    }
    return {
      targets: `${questRows}, ${tagRows}`,
      label: shownTitle(quest.title),
      zones(element) {
        if (element.hasAttribute('data-tag')) return ['into'];
        return inside.has(element.getAttribute('data-quest') ?? '') ? [] : ['before', 'after'];
      },
      onDrop({ el, zone }) {
        if (zone === 'into') {
          const tag = el.getAttribute('data-tag') || null;
          return run(() => setQuestProject(quest, tag, projects));
        }
        const target = quests.find(({ key }) => key === el.getAttribute('data-quest'));
        if (target) run(() => moveQuest(quest, target, zone, projects));
      },
    };
  });
}

/** Lets a project be dragged before or after another one. */
export function dragProject(event: PointerEvent, name: string, run: Run): void {
  startListDrag(event, () => ({
    targets: projectRows,
    label: name,
    zones: () => ['before', 'after'],
    onDrop({ el, zone }) {
      const anchor = el.getAttribute('data-project');
      if (anchor === null || zone === 'into') return;
      run(() => reorderEntries(projectFolder, foldersInOrder(), `${name}/`, `${anchor}/`, zone));
    },
  }));
}

/** All folders beside the projects' own, as the tree of scrolls shows them. */
function foldersInOrder(): readonly string[] {
  const folders = new Set(
    vaultState.get().files.flatMap((path) => /^Project\/([^/]+\/)/.exec(path)?.[1] ?? []),
  );
  const byName = [...folders].toSorted(byKorean);
  return applyUserOrder(scrollOrderStore.get(), projectFolder, byName, (folder) => folder);
}
