import { decodeUtf8, encodeUtf8, sha256Hex } from '~/base/bytes';
import { lineHunks } from '~/base/line-hunks';
import { journalDate } from '~/grammar/places';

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
  readonly decision: 'pull' | 'push' | 'conflict';
  readonly local: string | null;
  readonly agreed: AgreedVersion | undefined;
  readonly head: SyncHead | undefined;
}

export interface FileOutcome {
  /** The version that both sides have now. */
  readonly agreed?: AgreedVersion;
  /** Uploaded, to be committed at the end of the pass. */
  readonly push?: PushItem;
  /** Something is left for another pass. */
  readonly again?: boolean;
}

export interface Sides {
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
  const { path, place, decision, local, head } = work;
  if (decision === 'push' || !head) return pushFile(work, sides, signal);
  const { adapter, backend, noteWrites, expectBytes } = sides;
  const agreed = { revision: head.revision, hash: head.hash };
  expectBytes(head.bytes);
  const theirs = await backend.download(head, signal);
  if (decision === 'conflict' && local !== null) {
    const mine = await adapter.read(place);
    // Edited since: what is kept beside the file must be what is replaced.
    if (!mine || (await sha256Hex(mine)) !== local) return { again: true };
    const join = await joinOf(work, backend, signal);
    if (!theirs) {
      signal.throwIfAborted();
      const kept = await adapter.setAside(place, work.agreed?.hash ?? null, join);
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
    const copy = await adapter.conflictCopy(place, mine);
    adapter.log('warn', `두 기기에서 같은 곳을 고쳤다 — 이 기기 판을 남겼다: ${copy}`);
    // At once, whoever waits: otherwise the next pass would make another copy.
    await adapter.write(place, theirs, local);
    // The copy is still to be pushed.
    return { agreed, again: true };
  }
  if (decision === 'conflict' && theirs && (await joinMoved(work, theirs, sides, signal))) {
    // The deletion is still to be pushed.
    return { agreed, again: true };
  }
  signal.throwIfAborted();
  await adapter.write(place, theirs, local);
  return { agreed };
}

/** Brings what another device wrote in a file that was moved here to its new place. False where that can't be. */
async function joinMoved(
  work: FileWork,
  theirs: Uint8Array,
  { adapter, backend, noteWrites }: Sides,
  signal: AbortSignal,
): Promise<boolean> {
  const { path, place, head } = work;
  const moved = adapter.movedTo?.(place) ?? null;
  const mine = moved === null ? null : await adapter.read(moved);
  if (moved === null || !mine || !head) return false;
  const join = await joinOf(work, backend, signal);
  const merged = await join(mine, theirs);
  if (!merged) return false;
  const agreed = { revision: head.revision, hash: head.hash };
  await noteWrites([{ path: moved, hash: await sha256Hex(merged), agreed, of: path }]);
  signal.throwIfAborted();
  await adapter.write(moved, merged, await sha256Hex(mine));
  adapter.log('info', `옮긴 것에 다른 기기에서 고친 것을 합쳤다 — ${moved}`);
  return true;
}

async function pushFile(
  { path, place, local, agreed }: FileWork,
  { adapter, backend, expectBytes }: Sides,
  signal: AbortSignal,
): Promise<FileOutcome> {
  const expected = agreed?.revision ?? 0;
  const bytes = await adapter.read(place);
  // What was found may be out of date, above all that there is no file.
  if ((bytes && (await sha256Hex(bytes))) !== local) return { again: true };
  if (!bytes || local === null) return { push: { path, hash: null, bytes: 0, expected } };
  expectBytes(bytes.length);
  signal.throwIfAborted();
  await backend.upload(path, local, bytes, signal);
  return { push: { path, hash: local, bytes: bytes.length, expected } };
}

const isMarkdown = (path: string): boolean => /\.md$/i.test(path);
const isMergeableData = (path: string): boolean =>
  /^\.vesk\/(?:modes|settings|data)\/.*\.json$/i.test(path);

const noJoin: Join = async () => null;

/** How two edits of the file become one. */
async function joinOf(
  { path, agreed }: FileWork,
  backend: SyncBackend,
  signal: AbortSignal,
): Promise<Join> {
  if (!(isMarkdown(path) || isMergeableData(path))) return noJoin;
  const before = agreed?.hash ? await backend.ancestor(path, agreed.hash, signal) : null;
  // A journal begins anew each day, on every device.
  if (!before && journalDate(path) === null) return noJoin;
  const { mergeJson, mergeMarkdown } = await import('../merge-files');
  const merge = isMarkdown(path) ? mergeMarkdown : mergeJson;
  return async (mine, theirs) => {
    const [own, other] = [decodeUtf8(mine), decodeUtf8(theirs)];
    const old = before ? decodeUtf8(before) : { ...other, text: sharedLines(own.text, other.text) };
    // What isn't UTF-8 would come out of a merge destroyed.
    if (old.text === null || old.damaged || own.damaged || other.damaged) return null;
    const merged = merge(old.text, own.text, other.text);
    if (merged === null) return null;
    const bom = own.bom === old.bom ? other.bom : own.bom;
    return encodeUtf8(bom ? `\uFEFF${merged}` : merged);
  };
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
