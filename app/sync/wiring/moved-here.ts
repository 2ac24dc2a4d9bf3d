import { localChange, localDelete, localGet, localScan } from '~/base/device-database';
import { day, minute } from '~/base/durations';
import { fieldsOf } from '~/base/fields';
import type { Renames } from '~/vault/changes';
import { statFiles } from '~/vault/files/file-times';
import { isInTrash } from '~/vault/files/trash';
import type { VaultSession } from '~/vault/session';

/*
 * Where the user moved files, for what other devices still write at their old places. The device remembers it: by
 * the time that this comes, the window in which the files were moved may be gone.
 */

/** A device that was away for longer finds the file under both names. In ms. */
const longestAbsence = 90 * day;
const longestMove = minute;

type Key = Pick<VaultSession, 'key'>;

const recordsOf = ({ key }: Key): string => `sync-moved:${key}/`;
/** Not every disk spells a name as the site does, which asks for it. */
const recordOf = (session: Key, path: string): string => recordsOf(session) + path.normalize();

export const noteMoves = (session: Key, renames: Renames): Promise<void> => {
  const record = (path: string) => recordOf(session, path);
  const at = Date.now();
  return localChange(
    new Map<string, unknown>([
      ...Array.from(renames.values(), (to) => [record(to), undefined] as const),
      ...Array.from(renames, ([from, to]) => [record(from), { to, at }] as const),
    ]),
  );
};

/** Where the file lies that stood here; null when nobody moved it, or into the trash. */
export async function movedTo(session: Key, path: string): Promise<string | null> {
  const place = await lastPlace(session, path);
  return place !== null && isInTrash(place) ? null : place;
}

/** Where the file lies in the trash that the user deleted here. */
export async function trashedTo(session: Key, path: string): Promise<string | null> {
  const place = await lastPlace(session, path);
  return place !== null && isInTrash(place) ? place : null;
}

async function lastPlace(session: Key, path: string): Promise<string | null> {
  let last = path;
  const names = new Set<string>();
  for (let place: unknown = path; typeof place === 'string' && !names.has(place.normalize());) {
    names.add(place.normalize());
    last = place;
    place = fieldsOf(await localGet(recordOf(session, place))).to;
  }
  return names.size === 1 ? null : last;
}

/** Sync brings another file where one was moved away. */
export async function forgetMove(session: Key, path: string): Promise<void> {
  const record = recordOf(session, path);
  if ((await localGet(record)) !== undefined) await localDelete(record);
}

/** Another file stands where one was moved away: what comes for that place is meant for this one. */
export async function forgetReplaced(
  session: VaultSession,
  files: readonly string[],
): Promise<void> {
  const moves = new Map(await localScan(recordsOf(session)));
  if (moves.size === 0) return;
  const noted = (path: string) => Number(fieldsOf(moves.get(recordOf(session, path))).at);
  // It is noted before it goes. And another window may have moved it, of which the list doesn't know yet.
  const listed = files.filter((path) => noted(path) < Date.now() - longestMove);
  const replaced = (await statFiles(listed, session))?.keys() ?? [];
  const oldest = Date.now() - longestAbsence;
  const over = [
    ...Array.from(replaced, (path) => recordOf(session, path)),
    ...[...moves.keys()].filter((record) => Number(fieldsOf(moves.get(record)).at) < oldest),
  ];
  if (over.length > 0) await localChange(new Map(over.map((record) => [record, undefined])));
}
