import { errorText } from '~/base/error-text';
import { fieldsOf } from '~/base/fields';
import { shortId } from '~/base/ids';
import { frontLineCount, parseFrontMatter } from '~/grammar/front-matter';
import type { PlacedQuest } from '~/grammar/projects';
import { vaultJsonStore } from '~/vault/files/json-file';
import { openSession } from '~/vault/session';

import type { QuestBlock } from './block-edits';
import { insertLinesAt } from './line-edits';
import { copyQuests, moveOut, type QuestCopy } from './quest-departures';
import { editOrCreateScroll, lineMoved, scrollUnread } from './quest-writers';

/** A quest that was deleted, with all that it takes to put it back. */
export interface QuestTrashEntry {
  readonly path: string;
  readonly line: number;
  readonly block: QuestBlock;
  readonly title: string;
  /** In ms. */
  readonly deletedAt: number;
}

/** Ids → entries. */
export type QuestTrash = ReadonlyMap<string, QuestTrashEntry>;

const trashFile = vaultJsonStore<QuestTrash>('.vesk/data/quest-trash.json', parseTrash, new Map());

export const questTrashStore = trashFile.store;

function parseTrash(json: unknown): QuestTrash {
  return new Map(
    Object.entries(fieldsOf(json)).flatMap(([id, value]) => {
      const entry = parseEntry(value);
      return entry ? [[id, entry] as const] : [];
    }),
  );
}

function parseEntry(value: unknown): QuestTrashEntry | null {
  const { path, line, block, title, deletedAt } = fieldsOf(value);
  if (typeof path !== 'string' || !Array.isArray(block)) return null;
  return {
    path,
    line: typeof line === 'number' ? line : 0,
    block: block.map(String),
    title: typeof title === 'string' ? title : '',
    deletedAt: typeof deletedAt === 'number' ? deletedAt : 0,
  };
}

async function changeTrash(change: (trash: QuestTrash) => QuestTrash): Promise<void> {
  try {
    await trashFile.update(change);
  } catch (error) {
    await trashFile.reload();
    throw error;
  }
}

/** Moves a quest with its parts into the trash. */
export async function trashQuest(quest: PlacedQuest): Promise<void> {
  const { path, line, title } = quest;
  const session = openSession();
  let id: string | undefined;
  const put = async ([copy]: readonly QuestCopy[]) => {
    if (!copy || !session.isOpen) throw new Error(lineMoved);
    const deletedAt = Date.now();
    const own = `${deletedAt.toString(36)}-${shortId().slice(0, 5)}`;
    const entry = { path, line, block: copy.block, title, deletedAt };
    await changeTrash((trash) => new Map(trash).set(own, entry));
    id = own;
  };
  try {
    const count = await moveOut(path, { quests: [quest], put, failure: lineMoved }, session);
    if (count === 0) throw new Error(lineMoved);
  } catch (error) {
    // A write that seemed to fail may have reached the scroll. Then the trash has the only copy.
    const isUntouched = async () =>
      errorText(error) === lineMoved ||
      (await copyQuests(path, [quest], session).catch(() => [])).length > 0;
    if (id !== undefined && (await isUntouched()) && session.isOpen) await purgeTrashedQuest(id);
    throw error;
  }
}

/** Puts a quest back where it was. */
export async function restoreQuest(id: string): Promise<void> {
  const entry = questTrashStore.get().get(id);
  if (!entry) return;
  const { path, line, block } = entry;
  const session = openSession();
  const putBack = (text: string) => {
    const firstLine = frontLineCount(parseFrontMatter(text).front);
    return insertLinesAt(text, Math.max(line, firstLine), block);
  };
  await editOrCreateScroll(path, `${block.join('\n')}\n`, putBack, scrollUnread, session);
  if (session.isOpen) await purgeTrashedQuest(id);
}

/** Deletes a quest for good. */
export const purgeTrashedQuest = (id: string): Promise<void> =>
  changeTrash((trash) => new Map([...trash].filter(([other]) => other !== id)));
