import { localChange, localGet, localScan } from '~/base/device-database';
import { day, minute } from '~/base/durations';
import { fieldsOf, numberOr } from '~/base/fields';
import { makeQueue } from '~/base/queue';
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

type Moves = ReadonlyMap<string, unknown>;

const readMoves = async (session: Key): Promise<Moves> =>
  new Map(await localScan(recordsOf(session)));

/** Moves are counted: the clock may be set in between. */
const turnOf = (move: unknown): number => numberOr(fieldsOf(move).turn, 0);

const inTurn = makeQueue();

/** `areDone` once no file is left at the old places. */
export const noteMoves = (session: Key, renames: Renames, areDone: boolean): Promise<void> =>
  inTurn(session.key, async () => {
    const moves = await readMoves(session);
    const record = (path: string) => recordOf(session, path);
    const next =
      [...moves.values()].reduce<number>((last, move) => Math.max(last, turnOf(move)), 0) + 1;
    const changes = new Map<string, unknown>();
    for (const [from, to] of renames) {
      // It is back. Another file may also get a name that is free.
      const left = await lastPlace(session, to, async (path) => moves.get(record(path)));
      if (left?.normalize() === from.normalize()) changes.set(record(to), undefined);
    }
    for (const [from, to] of renames) {
      if (record(from) === record(to)) continue;
      const known = moves.get(record(from));
      const { to: place, isDone } = fieldsOf(known);
      // It is told twice: before and after.
      const turn = place === to && isDone === false ? turnOf(known) : next;
      changes.set(record(from), { to, at: Date.now(), turn, isDone: areDone });
    }
    await localChange(changes);
  });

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

async function lastPlace(
  session: Key,
  path: string,
  moveOf = (place: string): Promise<unknown> => localGet(recordOf(session, place)),
): Promise<string | null> {
  let last: string | null = null;
  let turn = 0;
  for (let move = await moveOf(path); ; move = await moveOf(last)) {
    const { to } = fieldsOf(move);
    // What left a place earlier was another file.
    if (typeof to !== 'string' || turnOf(move) < turn) return last;
    last = to;
    turn = turnOf(move) + 1;
  }
}

/** What comes for this path is meant for the file that stands there now. */
export async function forgetMove(session: Key, path: string): Promise<void> {
  const record = recordOf(session, path);
  if ((await localGet(record)) === undefined) return;
  await inTurn(session.key, async () => {
    const moves = await readMoves(session);
    const left = moves.get(record);
    const { to } = fieldsOf(left);
    const changes = new Map<string, unknown>([[record, undefined]]);
    for (const [from, move] of moves) {
      // What only came through here went on to that place.
      const isHere = String(fieldsOf(move).to).normalize() === path.normalize();
      if (isHere && turnOf(move) < turnOf(left)) {
        changes.set(from, { ...fieldsOf(move), to, turn: turnOf(left) });
      }
    }
    await localChange(changes);
  });
}

/** At which of these paths another file stands now than the one that was moved away. */
export async function begunAnew(
  session: VaultSession,
  paths: readonly string[],
): Promise<readonly string[]> {
  const moves = await readMoves(session);
  if (moves.size === 0) return [];
  const listed = paths.filter((path) => moves.has(recordOf(session, path)));
  // Another window may have moved them, of which the list doesn't know yet.
  const there = (await statFiles(listed, session))?.keys() ?? [];
  const anew: string[] = [];
  const now = Date.now();
  const isOld = (move: unknown) => Number(fieldsOf(move).at) < now - longestAbsence;
  const over = [...moves].flatMap(([record, move]) => (isOld(move) ? [record] : []));
  for (const path of there) {
    const record = recordOf(session, path);
    const { to, at, isDone } = fieldsOf(moves.get(record));
    const isMoved = isDone === true && !isInTrash(String(to));
    if (isMoved) anew.push(path);
    // The move failed; or who deleted the scroll was writing in it in another window, and has it again.
    else if (isDone === true || Number(at) < now - longestMove) over.push(record);
  }
  if (over.length > 0) await localChange(new Map(over.map((record) => [record, undefined])));
  return anew;
}
