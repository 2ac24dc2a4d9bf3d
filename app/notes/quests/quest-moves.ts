import type { PlacedQuest, ProjectInfo } from '~/grammar/projects';
import { openSession, type VaultSession } from '~/vault/session';

import {
  blockBeside,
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
import { lineNow } from './placed-lines';
import {
  addUnderHeading,
  editScrollText,
  lineMoved,
  questHeading,
  scrollUnread,
} from './quest-writers';
import { moveToScroll } from './scroll-to-scroll';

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
    const move = (text: string) =>
      moveQuestBlock(text, lineNow(text, quest), lineNow(text, target), side, retag);
    return editScrollText(quest.path, move, lineMoved);
  }
  await moveAway(quest, target.path, {
    adapt: (block) => blockBeside(target.raw, rewriteFirst(block, retag)),
    put(block, session) {
      const insert = (text: string) => insertBlockNear(text, lineNow(text, target), side, block);
      return editScrollText(target.path, insert, lineMoved, session);
    },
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
  const change = (text: string) => editLineIfSame(text, lineNow(text, quest), retag);
  await editScrollText(quest.path, change, lineMoved);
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
      const cut = cutQuestBlock(text, lineNow(text, quest));
      return cut && insertUnderHeading(cut.rest, questHeading, ...untagged(cut.block));
    };
    return editScrollText(path, move, lineMoved);
  }
  await moveAway(quest, path, {
    adapt: untagged,
    put: (block, session) => addUnderHeading(path, questHeading, block, scrollUnread, session),
  });
}

interface Arrival {
  /** The quest with its parts as it will stand in the other scroll. */
  readonly adapt: (block: QuestBlock) => QuestBlock;
  readonly put: (block: QuestBlock, session: VaultSession) => Promise<void>;
}

/** Moves a quest into another scroll. Its days stay the same. */
async function moveAway(quest: PlacedQuest, path: string, { adapt, put }: Arrival): Promise<void> {
  const session = openSession();
  const move = {
    from: quest.path,
    to: path,
    quests: [quest],
    adapt: (block: QuestBlock) => adapt(block.map((raw) => keepYear(raw, quest.path, path))),
    put: ([block = []]: readonly QuestBlock[]) => put(block, session),
  };
  if ((await moveToScroll(move, session)) === 0) throw new Error(lineMoved);
}
