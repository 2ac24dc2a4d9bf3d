import type { PointerEvent } from 'react';

import { byKorean } from '~/base/sorting';
import { shownTitle } from '~/grammar/line-marks';
import { projectFolder } from '~/grammar/places';
import { questParentKey, type PlacedQuest, type ProjectInfo } from '~/grammar/projects';
import { startListDrag } from '~/ui/list-drag';
import { applyUserOrder, reorderEntries, scrollOrderStore } from '~/vault/scrolls/scroll-order';
import { vaultState } from '~/vault/session';

import type { PlacedScroll } from '../quests/placed-lines';
import { moveQuest, setQuestProject } from '../quests/quest-moves';
import { questsOf } from '../quests/scroll-lists';

// Rows tell by their attributes what they are: a quest by its key, a project or type by the tag that
// a quest gets which is dropped there ('' for the inbox), a project by its name.
const questRows = '.vk-side-projects [data-quest]';
const tagRows = '.vk-side-projects [data-tag]';
const projectRows = '.vk-side-projects [data-project]';

type Run = (action: () => Promise<void>) => void;

interface QuestDrag {
  readonly scrolls: readonly PlacedScroll[];
  readonly projects: readonly ProjectInfo[];
  /** Carries out the drop, and tells the user when it fails. */
  readonly run: Run;
}

/** Lets a row be dragged beside another quest, or into a project or type. */
export function dragQuest(
  event: PointerEvent,
  quest: PlacedQuest,
  { scrolls, projects, run }: QuestDrag,
): void {
  startListDrag(event, () => {
    const quests = new Map(questsOf(scrolls).map((other) => [other.key, other]));
    const questOn = (row: Element) => quests.get(row.getAttribute('data-quest') ?? '');
    const inside = new Set([quest.key]);
    for (const other of quests.values()) {
      if (inside.has(questParentKey(other) ?? '')) inside.add(other.key);
    }
    return {
      targets: `${questRows}, ${tagRows}`,
      label: shownTitle(quest.title),
      zones(element) {
        if (element.hasAttribute('data-tag')) return ['into'];
        return inside.has(element.getAttribute('data-quest') ?? '') ? [] : ['before', 'after'];
      },
      // Below the last quest of a scroll, or the last part of another one, is still there.
      isOnePlace(row, next) {
        const [one, other] = [questOn(row), questOn(next)];
        if (!one || one.path !== other?.path) return false;
        return other.parent === one.parent || other.parent === one.line;
      },
      endingWith(row) {
        const rows = [...document.querySelectorAll(questRows)];
        const next = rows[rows.indexOf(row) + 1];
        const follower = next && questOn(next);
        const ended: Element[] = [];
        let part = questOn(row);
        while (part) {
          const key = questParentKey(part);
          const whole = rows.find((other) => other.getAttribute('data-quest') === key);
          part = whole && questOn(whole);
          if (!whole || !part) break;
          ended.push(whole);
          if (follower?.path === part.path && follower.parent === part.parent) break;
        }
        return ended;
      },
      onDrop({ el, zone }) {
        if (zone === 'into') {
          const tag = el.getAttribute('data-tag') || null;
          return run(() => setQuestProject(quest, tag, projects));
        }
        const target = questOn(el);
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
