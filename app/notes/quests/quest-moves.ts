import type { PlacedQuest, ProjectInfo } from '~/grammar/projects';
import { openSession, type VaultSession } from '~/vault/session';

import {
  cutQuestBlock,
  dedentBlock,
  insertBlockNear,
  moveQuestBlock,
  rewriteFirst,
  type QuestBlock,
  type Side,
} from './block-edits';
import { keepYear } from './line-dates';
import { editLineIfSame, insertUnderHeading } from './line-edits';
import { findProjectTag, retagProject, scrollInsteadOfTag } from './new-lines';
import { moveOut, type QuestCopy } from './quest-departures';
import {
  addUnderHeading,
  editScrollText,
  lineMoved,
  questHeading,
  scrollUnread,
} from './quest-writers';

const nowTwice = '옮겨 넣었지만 원래 줄을 빼지 못했어요 — 원래 스크롤에서 지워 주세요.';
const tiedToPlace = '프로젝트 폴더나 부모 퀘스트를 따라 정해진 줄이라 Inbox 로 뺄 수 없어요.';

/** Moves a quest with its parts beside another one, in whose project it then is. */
export async function moveQuest(
  quest: PlacedQuest,
  target: PlacedQuest,
  side: Side,
  projects: readonly ProjectInfo[],
): Promise<void> {
  const names = projects.map(({ name }) => name);
  const tag = findProjectTag(target.raw, names);
  const retag = (raw: string) => retagProject(raw, names, tag);
  if (quest.path === target.path) {
    const move = (text: string) => moveQuestBlock(text, quest, target, side, retag);
    return editScrollText(quest.path, move, lineMoved);
  }
  await moveAway(quest, target.path, (block, session) => {
    const insert = (text: string) =>
      insertBlockNear(text, target, side, rewriteFirst(block, retag));
    return editScrollText(target.path, insert, lineMoved, session);
  });
}

/** Puts a quest into a project ("project") or type ("project/type"); null means the inbox. */
export async function setQuestProject(
  quest: PlacedQuest,
  tag: string | null,
  projects: readonly ProjectInfo[],
): Promise<void> {
  const names = projects.map(({ name }) => name);
  if (tag === null && quest.project !== null && findProjectTag(quest.raw, names) === null) {
    throw new Error(tiedToPlace);
  }
  const place = tag === null ? null : scrollInsteadOfTag(tag);
  if (place !== null) return moveIntoScroll(quest, place, names);
  const retag = (raw: string) => retagProject(raw, names, tag);
  await editScrollText(quest.path, (text) => editLineIfSame(text, quest, retag), lineMoved);
}

/** Moves a quest to where its place tells the project, which no tag names any more. */
async function moveIntoScroll(
  quest: PlacedQuest,
  path: string,
  projects: readonly string[],
): Promise<void> {
  const untagged = (block: QuestBlock) =>
    dedentBlock(rewriteFirst(block, (raw) => retagProject(raw, projects, null)));
  if (quest.path === path) {
    const move = (text: string) => {
      const cut = cutQuestBlock(text, quest);
      return cut && insertUnderHeading(cut.rest, questHeading, ...untagged(cut.block));
    };
    return editScrollText(path, move, lineMoved);
  }
  await moveAway(quest, path, (block, session) =>
    addUnderHeading(path, questHeading, untagged(block), scrollUnread, session),
  );
}

/** Moves a quest into another scroll, where `put` writes it. */
async function moveAway(
  quest: PlacedQuest,
  path: string,
  put: (block: QuestBlock, session: VaultSession) => Promise<void>,
): Promise<void> {
  const session = openSession();
  const putCopy = async ([copy]: readonly QuestCopy[]) => {
    const block = copy?.block.map((raw) => keepYear(raw, quest.path, path)) ?? [];
    await put(block, session);
  };
  const departure = { quests: [quest], put: putCopy, failure: nowTwice };
  if ((await moveOut(quest.path, departure, session)) === 0) throw new Error(lineMoved);
}
