import { byKorean } from '~/base/sorting';
import { shownTitle } from '~/grammar/line-marks';
import { projectFolder } from '~/grammar/places';
import { questParentKey, type PlacedQuest, type ProjectInfo } from '~/grammar/projects';
import { announce } from '~/ui/announce';
import { staysInOrder, type KeyDrag } from '~/ui/key-drag';
import { applyUserOrder, reorderEntries, scrollOrderStore } from '~/vault/scrolls/scroll-order';
import { vaultState } from '~/vault/session';

import { moveQuest, setQuestProject } from '../quests/quest-moves';
import { familyRows, questChildrenMap } from '../quests/quest-order';

// Rows tell by their attributes what they are: a quest by its key, a project or type by the tag that
// a quest gets which is dropped there ('' for the inbox), a project by its name.
const questRows = '.vk-side-projects [data-quest]';
const tagRows = '.vk-side-projects [data-tag]';
const projectRows = '.vk-side-projects [data-project]';

type Run = (action: () => Promise<void>) => void;

interface QuestHands {
  readonly quests: readonly PlacedQuest[];
  readonly projects: readonly ProjectInfo[];
  /** Carries out the drop, and tells the user when it fails. */
  readonly run: Run;
}

/** How a quest is dragged: beside another one, or into a project or type. */
export function questDrag(quest: PlacedQuest, { quests, projects, run }: QuestHands): KeyDrag {
  const questOn = (row: Element) =>
    quests.find(({ key }) => key === row.getAttribute('data-quest'));
  const inside = familyRows(quest, questChildrenMap(quests), ({ key }) => key);
  const beside = quests
    .filter(
      (other) =>
        other.path === quest.path && other.parent === quest.parent && tagOf(other) === tagOf(quest),
    )
    .map(({ key }) => key);
  const move = (action: () => Promise<void>) =>
    run(async () => {
      await action();
      announce(`${shownTitle(quest.title)} 옮겼어요`);
    });
  return {
    targets: `${questRows}, ${tagRows}`,
    label: shownTitle(quest.title),
    nameOf,
    zones(element) {
      if (element.hasAttribute('data-tag')) return ['into'];
      return inside.includes(element.getAttribute('data-quest') ?? '') ? [] : ['before', 'after'];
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
    isThere({ el, zone }) {
      if (zone === 'into') return el.getAttribute('data-tag') === tagOf(quest);
      return staysInOrder(beside, quest.key, el.getAttribute('data-quest') ?? '', zone);
    },
    onDrop({ el, zone }) {
      if (zone === 'into') {
        const tag = el.getAttribute('data-tag') || null;
        return move(() => setQuestProject(quest, tag, projects));
      }
      const target = questOn(el);
      if (target) move(() => moveQuest(quest, target, zone, projects));
    },
  };
}

const tagOf = ({ project, type }: PlacedQuest): string =>
  [project, type].filter((part) => part !== null).join('/');

const nameOf = (row: Element): string => row.getAttribute('aria-label') ?? row.textContent;

/** How a project is dragged: before or after another one. */
export function projectDrag(name: string, run: Run): KeyDrag {
  const projectOn = (row: Element) => row.getAttribute('data-project');
  return {
    targets: projectRows,
    label: name,
    nameOf,
    zones: () => ['before', 'after'],
    isThere({ el, zone }) {
      const names = Array.from(document.querySelectorAll(projectRows), projectOn);
      return staysInOrder(names, name, projectOn(el), zone);
    },
    onDrop({ el, zone }) {
      const anchor = projectOn(el);
      if (anchor === null || zone === 'into') return;
      run(async () => {
        await reorderEntries(projectFolder, foldersInOrder(), `${name}/`, `${anchor}/`, zone);
        announce(`${name} 옮겼어요`);
      });
    },
  };
}

/** All folders beside the projects' own, as the tree of scrolls shows them. */
function foldersInOrder(): readonly string[] {
  const folders = new Set(
    vaultState.get().files.flatMap((path) => /^Project\/([^/]+\/)/.exec(path)?.[1] ?? []),
  );
  const byName = [...folders].toSorted(byKorean);
  return applyUserOrder(scrollOrderStore.get(), projectFolder, byName, (folder) => folder);
}
