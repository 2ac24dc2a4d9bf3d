import { archivePath, isArchivedPath, unarchivePath } from '~/grammar/places';
import type { PlacedQuest } from '~/grammar/projects';
import { openSession, type VaultSession } from '~/vault/session';

import { dedentBlock } from './block-edits';
import { appendLines } from './line-edits';
import { moveOut, type QuestCopy } from './quest-departures';
import {
  groupQuests,
  isLiveQuest,
  isOpenQuest,
  questChildrenMap,
  type QuestChildren,
} from './quest-order';
import { editOrCreateScroll, lineMoved, scrollUnread } from './quest-writers';

/** The quests to put away: those that are done with all their parts. */
export function archivableQuests(quests: readonly PlacedQuest[]): readonly PlacedQuest[] {
  const children = questChildrenMap(quests);
  return quests.filter(
    (quest) => quest.parent === null && isLiveQuest(quest) && isDoneWhole(quest, children),
  );
}

const isDoneWhole = (quest: PlacedQuest, children: QuestChildren): boolean =>
  !isOpenQuest(quest) &&
  (children.get(quest.key) ?? []).every((child) => isDoneWhole(child, children));

/** Moves what is done out of the scrolls into their archives. Returns how many quests went. */
export async function archiveDoneQuests(quests: readonly PlacedQuest[]): Promise<number> {
  const session = openSession();
  const byScroll = groupQuests(archivableQuests(quests), ({ path }) => path);
  let count = 0;
  for (const [path, done] of byScroll) {
    const put = (copies: readonly QuestCopy[]) =>
      addAtEnd(archivePath(path), copies, '보관 파일을 읽지 못했어요.', session);
    count += await moveOut(path, { quests: done, put, failure: lineMoved }, session);
  }
  return count;
}

/** Brings a quest back from an archive to the scroll that it came from. */
export async function unarchiveQuest(quest: PlacedQuest): Promise<void> {
  const { path } = quest;
  if (!isArchivedPath(path)) return;
  const session = openSession();
  const put = (copies: readonly QuestCopy[]) =>
    addAtEnd(unarchivePath(path), copies, scrollUnread, session);
  const count = await moveOut(path, { quests: [quest], put, failure: lineMoved }, session);
  if (count === 0) throw new Error(lineMoved);
}

function addAtEnd(
  path: string,
  copies: readonly QuestCopy[],
  failure: string,
  session: VaultSession,
): Promise<void> {
  const lines = copies.flatMap(({ block }) => dedentBlock(block));
  const fresh = `${lines.join('\n')}\n`;
  return editOrCreateScroll(path, fresh, (text) => appendLines(text, lines), failure, session);
}
