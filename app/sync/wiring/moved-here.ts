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

/** `areDone` once no file is left at the old places. */
export const noteMoves = (session: Key, renames: Renames, areDone: boolean): Promise<void> => {
  const record = (path: string) => recordOf(session, path);
  const at = Date.now();
  return localChange(
    new Map<string, unknown>([
      ...Array.from(renames.values(), (to) => [record(to), undefined] as const),
      ...Array.from(renames, ([from, to]) => [record(from), { to, at, isDone: areDone }] as const),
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

/** What comes for this path is meant for the file that stands there now. */
export async function forgetMove(session: Key, path: string): Promise<void> {
  const record = recordOf(session, path);
  if ((await localGet(record)) !== undefined) await localDelete(record);
}

/** At which of these paths another file stands now than the one that was moved away. */
export async function begunAnew(
  session: VaultSession,
  paths: readonly string[],
): Promise<readonly string[]> {
  const moves = new Map(await localScan(recordsOf(session)));
  if (moves.size === 0) return [];
  const moveTo = (path: string) => fieldsOf(moves.get(recordOf(session, path)));
  const listed = paths.filter((path) => moves.has(recordOf(session, path)));
  // Another window may have moved them, of which the list doesn't know yet.
  const there = [...((await statFiles(listed, session))?.keys() ?? [])];
  const now = Date.now();
  // Who deletes a scroll in one window while writing in another has it again. And a move may have failed.
  const isOver = (path: string) => {
    const { to, at, isDone } = moveTo(path);
    return isDone === true ? isInTrash(String(to)) : Number(at) < now - longestMove;
  };
  const over = [
    ...there.filter(isOver).map((path) => recordOf(session, path)),
    ...[...moves].flatMap(([record, move]) =>
      Number(fieldsOf(move).at) < now - longestAbsence ? [record] : [],
    ),
  ];
  if (over.length > 0) await localChange(new Map(over.map((record) => [record, undefined])));
  return there.filter((path) => moveTo(path).isDone === true && !isOver(path));
}
