import { archivePath, isArchivedPath, unarchivePath } from '~/grammar/places';
import type { PlacedQuest } from '~/grammar/projects';
import { openSession, type VaultSession } from '~/vault/session';

import { dedentBlock } from './block-edits';
import { appendLines } from './line-edits';
import { copyQuests, removeQuests, type QuestCopy } from './quest-copies';
import { isLiveQuest, isOpenQuest, questChildrenMap, type QuestChildren } from './quest-order';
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
  const byScroll = new Map<string, PlacedQuest[]>();
  for (const quest of archivableQuests(quests)) {
    byScroll.set(quest.path, [...(byScroll.get(quest.path) ?? []), quest]);
  }
  let count = 0;
  for (const [path, done] of byScroll) {
    const copies = await copyQuests(path, done, session);
    if (copies.length === 0) continue;
    await addAtEnd(archivePath(path), copies, '보관 파일을 읽지 못했어요.', session);
    await removeQuests(path, copies, lineMoved, session);
    count += copies.length;
  }
  return count;
}

/** Brings a quest back from an archive to the scroll that it came from. */
export async function unarchiveQuest(quest: PlacedQuest): Promise<void> {
  const { path } = quest;
  if (!isArchivedPath(path)) return;
  const session = openSession();
  const copies = await copyQuests(path, [quest], session);
  if (copies.length === 0) throw new Error(lineMoved);
  await addAtEnd(unarchivePath(path), copies, scrollUnread, session);
  await removeQuests(path, copies, lineMoved, session);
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
