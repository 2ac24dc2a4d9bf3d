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
  /** Once it is given, nothing is changed any more. */
  readonly signal: AbortSignal;
  /** Remembers what is about to be written, unless it is just what the site has. */
  noteWrites(writes: readonly NotedWrite[]): Promise<void>;
  /** Whether the file may be left for another pass once more. */
  mayWait(): boolean;
  /** So much is on its way, which may take its time. */
  expectBytes(bytes: number): void;
}

/** A file of which the site has news. */
type FileNews = FileWork & { readonly head: SyncHead };

const versionOf = ({ revision, hash }: SyncHead): AgreedVersion => ({ revision, hash });

/** Brings one file in step. */
export async function reconcileFile(work: FileWork, sides: Sides): Promise<FileOutcome> {
  const { decision, local, head } = work;
  if (decision === 'push' || !head) return pushFile(work, sides);
  const news = { ...work, head };
  if (decision === 'same') return noteSame(news, sides);
  sides.expectBytes(head.bytes);
  const theirs = await sides.backend.download(head, sides.signal);
  if (decision === 'conflict' && local !== null) {
    const mine = await sides.adapter.read(work.place);
    // Edited since: what is kept beside the file must be what is replaced.
    if (!mine || (await sha256Hex(mine)) !== local) return { again: true };
    return theirs ? joinEdits(news, mine, theirs, sides) : keepEdited(news, mine, sides);
  }
  return theirs ? takeVersion(news, theirs, sides) : removeHere(news, sides);
}

/** What stands here of the file: another one may have its name by now. */
const readHere = async (
  { place, newcomer }: FileWork,
  { adapter }: Sides,
): Promise<Uint8Array | null> => (newcomer === undefined ? adapter.read(place) : null);

async function noteSame(work: FileNews, sides: Sides): Promise<FileOutcome> {
  const { local, newcomer, head } = work;
  const bytes = await readHere(work, sides);
  if ((bytes && (await sha256Hex(bytes))) !== local) return { again: true };
  if (local !== null) return { agreed: versionOf(head) };
  const outcome = await joinTwins(work, sides);
  return { ...outcome, again: outcome.again || newcomer !== undefined };
}

/** Both sides wrote in the file. */
async function joinEdits(
  work: FileNews,
  mine: Uint8Array,
  theirs: Uint8Array,
  sides: Sides,
): Promise<FileOutcome> {
  const { path, place, local, head } = work;
  const { adapter, signal, noteWrites } = sides;
  const { join } = await joinOf(work, sides);
  const merged = await join(mine, theirs);
  signal.throwIfAborted();
  if (!merged) return keepBeside(work, mine, theirs, sides);
  const agreed = versionOf(head);
  const hash = await sha256Hex(merged);
  await noteWrites([{ path, hash, agreed }]);
  signal.throwIfAborted();
  await adapter.write(place, merged, local);
  adapter.log('info', `두 기기에서 고친 것을 합쳤다 — ${path}`);
  return { agreed, again: hash !== head.hash };
}

/** Gives the file to the site's version, and what stands here a name of its own. */
async function keepBeside(
  { place, head }: FileNews,
  mine: Uint8Array,
  theirs: Uint8Array,
  { adapter }: Sides,
): Promise<FileOutcome> {
  const copy = await adapter.conflictCopy(place, mine);
  adapter.log('warn', `두 기기에서 같은 곳을 고쳤다 — 이 기기 판을 남겼다: ${copy}`);
  // At once, whoever waits: otherwise the next pass would make another copy.
  await adapter.write(place, theirs, await sha256Hex(mine));
  // The copy is still to be pushed.
  return { agreed: versionOf(head), again: true };
}

/** The file was moved or deleted elsewhere while somebody wrote in it here. */
async function keepEdited(work: FileNews, mine: Uint8Array, sides: Sides): Promise<FileOutcome> {
  const { place, head, movedTo } = work;
  const { adapter, signal } = sides;
  const agreed = versionOf(head);
  const { before, join } = await joinOf(work, sides);
  signal.throwIfAborted();
  const isAnother = !mayHaveBecome(before, mine);
  // It keeps its name, which the other one has left.
  if (movedTo !== undefined && isAnother) return { agreed, again: true };
  const kept = await adapter.setAside(place, { before: isAnother ? null : before, join, movedTo });
  if (kept === null) return { again: true };
  adapter.log('warn', `다른 기기에서 옮기거나 지운 것을 이 기기에서 고쳤다 — 여기 남겼다: ${kept}`);
  return { agreed, again: true };
}

async function removeHere(
  { place, local, head, movedTo }: FileNews,
  { adapter, signal }: Sides,
): Promise<FileOutcome> {
  signal.throwIfAborted();
  await adapter.write(place, null, local, movedTo);
  // Somebody may have moved it here at the same moment: then it is gone on both sides.
  return (await adapter.movedTo?.(place)) ? { again: true } : { agreed: versionOf(head) };
}

/** Nobody wrote in the file here, or it was moved or deleted. */
async function takeVersion(work: FileNews, theirs: Uint8Array, sides: Sides): Promise<FileOutcome> {
  const { path, place, decision, local, newcomer, head, taken } = work;
  const { adapter, signal } = sides;
  const agreed = versionOf(head);
  const mayHaveMoved = decision === 'conflict' || (local === null && taken.length > 0);
  if (mayHaveMoved && (await joinMoved(work, theirs, sides))) {
    // The deletion is still to be pushed.
    return { agreed, again: true };
  }
  signal.throwIfAborted();
  if (newcomer !== undefined) {
    const mine = await adapter.read(place);
    if (!mine) return { again: true };
    const outcome = await keepBeside(work, mine, theirs, sides);
    await adapter.forgetMove?.(place);
    return outcome;
  }
  const past = work.agreed?.hash === null ? await joinOf(work, sides) : noJoin;
  const isBack = past.before !== null && isStill(past.before, theirs);
  // It goes on with what was written here before it was deleted, or beside it since.
  const isWanted = (isBack || decision === 'conflict') && isMarkdown(path);
  if (isWanted && (await adapter.takeBack?.(place))) return { again: true };
  const copy = isBack ? await adapter.movedTo?.(place) : null;
  signal.throwIfAborted();
  await adapter.write(place, theirs, local);
  if (!copy || !isConflictCopy(copy)) return { agreed };
  await adapter.setAside(copy, { ...past, movedTo: place }, true);
  return { agreed, again: true };
}

/** Lets a file that two devices moved go on where the first one did, if it has two places. */
async function joinTwins(work: FileNews, sides: Sides): Promise<FileOutcome> {
  const { place, head, movedTo } = work;
  const { adapter, signal, mayWait } = sides;
  const agreed = versionOf(head);
  const moved = await adapter.movedTo?.(place);
  if (!moved) return { agreed };
  const mine = await adapter.read(moved);
  const { before, join } = mine ? await joinOf(work, sides) : noJoin;
  if (mine && !(before && mayHaveBecome(before, mine))) return { agreed };
  signal.throwIfAborted();
  const kept = mine && (await adapter.setAside(moved, { before, join, movedTo }, true));
  if (kept) adapter.log('info', `두 기기에서 다르게 옮긴 것을 합쳤다 — ${kept}`);
  // Somebody may just be moving it on.
  else if (!(mine && (await adapter.read(moved))) && mayWait()) return { again: true };
  return { agreed, again: kept !== null };
}

/** Brings what another device wrote in a file that was moved here to its new place. False where that can't be. */
async function joinMoved(work: FileNews, theirs: Uint8Array, sides: Sides): Promise<boolean> {
  const { path, place, head } = work;
  const { adapter, backend, signal, noteWrites } = sides;
  const moved = await adapter.movedTo?.(place);
  const mine = moved ? await adapter.read(moved) : null;
  if (!moved || !mine) return false;
  const hash = await sha256Hex(mine);
  // Nobody may have written here since, and after days the site has no older versions.
  const ancestor: SyncBackend['ancestor'] = async (...version) =>
    version[1] === hash ? mine : backend.ancestor(...version);
  const { before, join } = await joinOf(work, { backend: { ancestor }, signal });
  // Another scroll may stand by now at either place.
  if (![mine, theirs].every((text) => mayHaveBecome(before, text))) return false;
  const merged = await join(mine, theirs);
  if (!merged) return false;
  const agreed = versionOf(head);
  await noteWrites([{ path: moved, hash: await sha256Hex(merged), agreed, of: path }]);
  signal.throwIfAborted();
  await adapter.write(moved, merged, hash);
  adapter.log('info', `옮긴 것에 다른 기기에서 고친 것을 합쳤다 — ${moved}`);
  return true;
}

async function pushFile(work: FileWork, sides: Sides): Promise<FileOutcome> {
  const { path, place, local, newcomer, agreed, head } = work;
  const { adapter, backend, signal, expectBytes } = sides;
  const { revision: expected, hash: replaces } = agreed ?? { revision: 0 };
  const bytes = await readHere(work, sides);
  // What was found may be out of date, above all that there is no file.
  if ((bytes === null) !== (local === null)) return { again: true };
  if (!bytes) {
    const movedTo = (await adapter.movedTo?.(place))?.normalize();
    const push = { path, hash: null, bytes: 0, expected, replaces, movedTo };
    return { push, again: newcomer !== undefined };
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
  return { push: { path, hash, bytes: bytes.length, expected, replaces, ...moved } };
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
  {
    backend,
    signal,
  }: { readonly backend: Pick<SyncBackend, 'ancestor'>; readonly signal: AbortSignal },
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
