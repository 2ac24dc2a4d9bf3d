import { fieldsOf } from '~/base/fields';
import { shortId } from '~/base/ids';
import type { PlacedQuest } from '~/grammar/projects';
import { isWithin } from '~/grammar/vault-paths';
import type { Renames } from '~/vault/changes';
import { updateOrTakeBack, vaultJsonStore } from '~/vault/files/json-file';
import { openSession, type VaultSession } from '~/vault/session';

import type { QuestBlock } from './block-edits';
import { placeToReturn, type BlockPlace } from './block-places';
import { insertLinesAt } from './line-edits';
import { moveOut } from './quest-departures';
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

const changeTrash = (change: (trash: QuestTrash) => QuestTrash): Promise<void> =>
  updateOrTakeBack(trashFile, change);

/** Moves a quest with its parts into the trash. */
export async function trashQuest(quest: PlacedQuest): Promise<void> {
  const { path, line, title } = quest;
  const session = openSession();
  const deletedAt = Date.now();
  const id = `${deletedAt.toString(36)}-${shortId().slice(0, 5)}`;
  const departure = {
    quests: [quest],
    async put([copy]: readonly BlockPlace[]) {
      if (!copy || !session.isOpen) throw new Error(lineMoved);
      const entry = { path, line, block: copy.block, title, deletedAt };
      await changeTrash((trash) => new Map(trash).set(id, entry));
    },
    async takeBack(copies: readonly BlockPlace[]) {
      if (copies.length > 0 && session.isOpen) await purgeTrashedQuest(id);
    },
  };
  if ((await moveOut(path, departure, session)) === 0) throw new Error(lineMoved);
}

/** Puts a quest back where it was. */
export async function restoreQuest(id: string): Promise<void> {
  const entry = questTrashStore.get().get(id);
  if (!entry) return;
  const { path, block } = entry;
  const session = openSession();
  const putBack = (text: string) => insertLinesAt(text, placeToReturn(text, entry), block);
  await editOrCreateScroll(path, `${block.join('\n')}\n`, putBack, scrollUnread, session);
  if (session.isOpen) await purgeTrashedQuest(id);
}

/** Deletes a quest for good. */
export const purgeTrashedQuest = (id: string): Promise<void> =>
  changeTrash((trash) => new Map([...trash].filter(([other]) => other !== id)));

/** Quests go back to their scroll under its new name. One in the trash is none to go back to. */
export async function followInTrash(renames: Renames, session: VaultSession): Promise<void> {
  const newPath = ({ path }: QuestTrashEntry) => {
    const next = renames.get(path);
    return next === undefined || isWithin(next, '.trash') ? path : next;
  };
  const hasMoved = (entry: QuestTrashEntry) => newPath(entry) !== entry.path;
  await trashFile.reload();
  if (!session.isOpen || ![...questTrashStore.get().values()].some(hasMoved)) return;
  await changeTrash(
    (trash) =>
      new Map(Array.from(trash, ([id, entry]) => [id, { ...entry, path: newPath(entry) }])),
  );
}
