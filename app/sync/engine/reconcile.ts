import { decodeUtf8, encodeUtf8, sha256Hex } from '~/base/bytes';
import { lineHunks } from '~/base/line-hunks';
import { inboxPath, journalDate } from '~/grammar/places';
import { isConflictCopy } from '~/grammar/vault-paths';

import { isStill, mayHaveBecome } from './same-scroll';
import type { NotedWrite } from './sync-ledger';
import type {
  AgreedVersion,
  Join,
  PushItem,
  SyncBackend,
  SyncHead,
  SyncVaultAdapter,
} from './sync-types';

/** A file that has to move, and what was known of it when that was decided. */
export interface FileWork {
  /** Its name at the site. */
  readonly path: string;
  /** Its name on this device, mostly the same. */
  readonly place: string;
  /** "same" when both sides changed it alike since they agreed. */
  readonly decision: 'pull' | 'push' | 'conflict' | 'same';
  readonly local: string | null;
  /** Another file that stands here since the user moved this one away. */
  readonly newcomer?: string;
  readonly agreed: AgreedVersion | undefined;
  readonly head: SyncHead | undefined;
  /** Where other devices moved it, on this device. */
  readonly movedTo?: string;
  /** What it was here before it got a name that the site has for a new file: perhaps the same one. */
  readonly origin?: FileWork;
  /** Versions that a page began to take in before it ended: they may be in the file already. */
  readonly taken: readonly AgreedVersion[];
}

export interface FileOutcome {
  /** The version that both sides have now. */
  readonly agreed?: AgreedVersion;
  /** Uploaded, to be committed at the end of the pass. */
  readonly push?: PushItem;
  /** Something is left for another pass. */
  readonly again?: boolean;
}

interface Sides {
  readonly adapter: SyncVaultAdapter;
  readonly backend: SyncBackend;
  /** Remembers what is about to be written, unless it is just what the site has. */
  noteWrites(writes: readonly NotedWrite[]): Promise<void>;
  /** So much is on its way, which may take its time. */
  expectBytes(bytes: number): void;
}

/** Brings one file in step. Once the signal is given, it changes nothing any more. */
export async function reconcileFile(
  work: FileWork,
  sides: Sides,
  signal: AbortSignal,
): Promise<FileOutcome> {
  const { path, place, decision, local, newcomer, head, movedTo } = work;
  if (decision === 'push' || !head) return pushFile(work, sides, signal);
  const { adapter, backend, noteWrites, expectBytes } = sides;
  const agreed = { revision: head.revision, hash: head.hash };
  if (decision === 'same') {
    const bytes = newcomer === undefined ? await adapter.read(place) : null;
    if ((bytes && (await sha256Hex(bytes))) !== local) return { again: true };
    // Both may have renamed it.
    const isJoined = local === null && (await joinTwins(work, sides, signal));
    return { agreed, again: isJoined || newcomer !== undefined };
  }
  const keepBeside = async (mine: Uint8Array, its: Uint8Array): Promise<FileOutcome> => {
    const copy = await adapter.conflictCopy(place, mine);
    adapter.log('warn', `두 기기에서 같은 곳을 고쳤다 — 이 기기 판을 남겼다: ${copy}`);
    // At once, whoever waits: otherwise the next pass would make another copy.
    await adapter.write(place, its, await sha256Hex(mine));
    // The copy is still to be pushed.
    return { agreed, again: true };
  };
  expectBytes(head.bytes);
  const theirs = await backend.download(head, signal);
  if (decision === 'conflict' && local !== null) {
    const mine = await adapter.read(place);
    // Edited since: what is kept beside the file must be what is replaced.
    if (!mine || (await sha256Hex(mine)) !== local) return { again: true };
    const { before, join } = await joinOf(work, backend, signal);
    if (!theirs) {
      signal.throwIfAborted();
      const isAnother = !mayHaveBecome(before, mine);
      if (movedTo !== undefined && isAnother) {
        await joinTwins(work, sides, signal);
        return { agreed, again: true };
      }
      const past = { before: isAnother ? null : before, join, movedTo };
      const kept = await adapter.setAside(place, past);
      if (kept === null) return { again: true };
      adapter.log(
        'warn',
        `다른 기기에서 옮기거나 지운 것을 이 기기에서 고쳤다 — 여기 남겼다: ${kept}`,
      );
      return { agreed, again: true };
    }
    const merged = await join(mine, theirs);
    signal.throwIfAborted();
    if (merged) {
      const hash = await sha256Hex(merged);
      await noteWrites([{ path, hash, agreed }]);
      signal.throwIfAborted();
      await adapter.write(place, merged, local);
      adapter.log('info', `두 기기에서 고친 것을 합쳤다 — ${path}`);
      return { agreed, again: hash !== head.hash };
    }
    return keepBeside(mine, theirs);
  }
  const mayHaveMoved = decision === 'conflict' || (local === null && work.taken.length > 0);
  if (mayHaveMoved && theirs && (await joinMoved(work, theirs, sides, signal))) {
    // The deletion is still to be pushed.
    return { agreed, again: true };
  }
  signal.throwIfAborted();
  if (newcomer !== undefined) {
    const mine = await adapter.read(place);
    if (!mine || !theirs) return { again: true };
    const outcome = await keepBeside(mine, theirs);
    await adapter.forgetMove?.(place);
    return outcome;
  }
  const wasDeleted = theirs !== null && work.agreed?.hash === null;
  const past = wasDeleted ? await joinOf(work, backend, signal) : noJoin;
  const isBack = wasDeleted && past.before !== null && isStill(past.before, theirs);
  // It goes on with what was written here before it was deleted, or beside it since.
  const isWanted = (isBack || decision === 'conflict') && isMarkdown(path);
  if (isWanted && (await adapter.takeBack?.(place))) return { again: true };
  const copy = isBack ? await adapter.movedTo?.(place) : null;
  signal.throwIfAborted();
  await adapter.write(place, theirs, local, movedTo);
  if (copy && isConflictCopy(copy)) {
    await adapter.setAside(copy, { ...past, movedTo: place }, true);
    return { agreed, again: true };
  }
  // Somebody may have moved it here at the same moment: then it is gone on both sides.
  if (!theirs && (await adapter.movedTo?.(place))) return { again: true };
  return { agreed };
}

/** Lets a file that two devices moved go on where the first one did. False where it hasn't two places. */
async function joinTwins(
  work: FileWork,
  { adapter, backend }: Sides,
  signal: AbortSignal,
): Promise<boolean> {
  const { place, movedTo } = work;
  const moved = await adapter.movedTo?.(place);
  const mine = moved && moved !== movedTo ? await adapter.read(moved) : null;
  if (!moved || !mine) return false;
  const { before, join } = await joinOf(work, backend, signal);
  if (!before || !mayHaveBecome(before, mine)) return false;
  signal.throwIfAborted();
  const kept = await adapter.setAside(moved, { before, join, movedTo }, true);
  if (kept) adapter.log('info', `두 기기에서 다르게 옮긴 것을 합쳤다 — ${kept}`);
  return kept !== null;
}

/** Brings what another device wrote in a file that was moved here to its new place. False where that can't be. */
async function joinMoved(
  work: FileWork,
  theirs: Uint8Array,
  { adapter, backend, noteWrites }: Sides,
  signal: AbortSignal,
): Promise<boolean> {
  const { path, place, head } = work;
  const moved = (await adapter.movedTo?.(place)) ?? null;
  const mine = moved === null ? null : await adapter.read(moved);
  if (moved === null || !mine || !head) return false;
  const hash = await sha256Hex(mine);
  // Nobody may have written here since, and after days the site has no older versions.
  const ancestor: SyncBackend['ancestor'] = async (...version) =>
    version[1] === hash ? mine : backend.ancestor(...version);
  const { before, join } = await joinOf(work, { ancestor }, signal);
  // Another scroll may stand by now at either place.
  if (![mine, theirs].every((text) => mayHaveBecome(before, text))) return false;
  const merged = await join(mine, theirs);
  if (!merged) return false;
  const agreed = { revision: head.revision, hash: head.hash };
  await noteWrites([{ path: moved, hash: await sha256Hex(merged), agreed, of: path }]);
  signal.throwIfAborted();
  await adapter.write(moved, merged, hash);
  adapter.log('info', `옮긴 것에 다른 기기에서 고친 것을 합쳤다 — ${moved}`);
  return true;
}

async function pushFile(
  { path, place, local, newcomer, agreed, head }: FileWork,
  { adapter, backend, expectBytes }: Sides,
  signal: AbortSignal,
): Promise<FileOutcome> {
  const expected = agreed?.revision ?? 0;
  const bytes = newcomer === undefined ? await adapter.read(place) : null;
  // What was found may be out of date, above all that there is no file.
  if ((bytes === null) !== (local === null)) return { again: true };
  if (!bytes) {
    const movedTo = (await adapter.movedTo?.(place))?.normalize();
    const again = newcomer !== undefined;
    return { push: { path, hash: null, bytes: 0, expected, movedTo }, again };
  }
  const hash = await sha256Hex(bytes);
  // Somebody is writing in a scroll, which goes as it is by now; any other file may be half there.
  if (hash === agreed?.hash || (hash !== local && !isMarkdown(path))) return { again: true };
  expectBytes(bytes.length);
  signal.throwIfAborted();
  await backend.upload(path, hash, bytes, signal);
  // Who missed that another file was moved away from here goes on with that one where it is now.
  const { movedTo, movedAt = head?.revision } = head ?? {};
  const moved = movedTo !== undefined && { movedTo, movedAt };
  return { push: { path, hash, bytes: bytes.length, expected, ...moved } };
}

export const isMarkdown = (path: string): boolean => /\.md$/i.test(path);
const isMergeableData = (path: string): boolean =>
  /^\.vesk\/(?:modes|settings|data)\/.*\.json$/i.test(path);

/** Vesk itself begins these wherever they are missing: the day's journal, the inbox, what its rooms keep. */
const isBegunOnEachDevice = (path: string): boolean =>
  journalDate(path) !== null ||
  path === inboxPath ||
  /^\.vesk\/(?:settings|data)\/.*\.json$/i.test(path);

const noJoin = { before: null, join: async () => null };

/** How two edits of the file become one, and the version that was agreed on before them, where it can be had. */
async function joinOf(
  { path, place, agreed, taken, origin }: FileWork,
  backend: Pick<SyncBackend, 'ancestor'>,
  signal: AbortSignal,
): Promise<{ readonly before: Uint8Array | null; readonly join: Join }> {
  if (!(isMarkdown(path) || isMergeableData(path))) return noJoin;
  const load = async ({ hash, before: last }: AgreedVersion, name = path) => {
    const version = hash ?? last;
    return version === undefined ? null : backend.ancestor(name, version, signal);
  };
  const shared = origin?.agreed ?? agreed;
  const stored = shared ? await load(shared, origin?.path) : null;
  const before = stored && decodeUtf8(stored);
  const perhapsTaken = (await Promise.all(taken.map((version) => load(version)))).flatMap((bytes) =>
    bytes ? [decodeUtf8(bytes)] : [],
  );
  const isBegunAnew = isBegunOnEachDevice(path);
  if (!before && perhapsTaken.length === 0 && !isBegunAnew) return noJoin;
  const { mergeJson, mergeMarkdown } = await import('../merge-files');
  const isScroll = isMarkdown(path);
  const merge = isScroll ? mergeMarkdown : mergeJson;
  const begunWith = isScroll ? sharedLines : () => '';
  const join: Join = async (mine, theirs) => {
    const isAnew = origin
      ? origin.movedTo !== place && !(stored && isStill(stored, theirs))
      : // After a deletion, somebody may have begun another scroll in its place.
        agreed?.hash === null && ![mine, theirs].every((text) => mayHaveBecome(stored, text));
    const [own, other] = [decodeUtf8(mine), decodeUtf8(theirs)];
    const isThere = ({ text }: typeof own) => {
      const added = newWords(text, before?.text ?? '');
      return added.length > 0 && added.every((word) => own.text.includes(word));
    };
    const known = perhapsTaken.findLast(isThere) ?? (isAnew ? null : before);
    const old = known ?? { ...other, text: isBegunAnew ? begunWith(own.text, other.text) : null };
    // What isn't UTF-8 would come out of a merge destroyed.
    if (old.text === null || old.damaged || own.damaged || other.damaged) return null;
    // Of two first values the account's counts: a new device begins with what everybody begins with.
    const merged =
      known || isScroll
        ? merge(old.text, own.text, other.text)
        : merge(old.text, other.text, own.text);
    if (merged === null) return null;
    const bom = own.bom === old.bom ? other.bom : own.bom;
    return encodeUtf8(bom ? `\uFEFF${merged}` : merged);
  };
  return { before: stored, join };
}

/** The words of a text that an older one hasn't. */
function newWords(text: string, older: string): readonly string[] {
  const known = new Set(older.match(/\S+/g));
  return (text.match(/\S+/g) ?? []).filter((word) => !known.has(word));
}

const linesOf = (text: string): string[] => text.match(/[^\n]+\n?|\n/g) ?? [];

/**
 * The lines that both texts have: what they went on from, as far as anybody can tell. From an empty text, a device
 * that forgot what it agreed on would double them. Null when too much differs to be compared.
 */
function sharedLines(mine: string, theirs: string): string | null {
  const lines = linesOf(mine);
  const changes = lineHunks(lines, linesOf(theirs));
  if (!changes) return null;
  const isShared = (at: number) => !changes.some(({ start, end }) => at >= start && at < end);
  return lines.filter((_, at) => isShared(at)).join('');
}
