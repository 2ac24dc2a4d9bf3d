import { makeQueue } from '~/base/queue';
import { createStore } from '~/base/store';
import { frontLineCount, parseFrontMatter } from '~/grammar/front-matter';
import { conflictCopyPath } from '~/grammar/vault-paths';

import type { Renames } from '../changes';
import { currentSession, type VaultSession } from '../session';

/** Why a scroll can't be written: it is not there, is a rich-text note of the old format, or no UTF-8. */
export type ReadOnlyReason = 'missing' | 'rich-text' | 'not-utf8';

/** A scroll as an editor shows it. */
export interface DocView {
  /** The vault that the scroll was opened in. Hand it back with every later call for this scroll. */
  readonly session: VaultSession;
  readonly path: string;
  /** The text below the front matter, with line feeds as line ends. */
  readonly body: string;
  readonly props: readonly (readonly [key: string, value: string])[];
  /** How many lines of the file stand above the body. */
  readonly frontLines: number;
  readonly readOnly: boolean;
  readonly reason: ReadOnlyReason | null;
  /** There is no such file, and none was to be begun. */
  readonly missing: boolean;
}

/** What a file held when it was last read or written. */
export interface FileContent {
  /** Null when the file is gone or was never there: the next save writes it anew. */
  readonly hash: string | null;
  /** With line feeds: what later versions have in common, when they have to be merged. */
  readonly text: string;
  /** With the file's own line ends. */
  readonly raw: string;
  readonly bom: boolean;
}

export const noFile: FileContent = { hash: null, text: '', raw: '', bom: false };

/**
 * One scroll that is open in a vault. `front` and `body` can change at any moment, since the user
 * types; everything that is known of the file changes only inside `inTurn`.
 */
export interface DocBuffer {
  readonly session: VaultSession;
  /** Follows the file when it moves. */
  path: string;
  /** Null until the file was read or a draft begun. */
  file: FileContent | null;
  front: string;
  body: string;
  reason: ReadOnlyReason | null;
  /** The file does not hold `front` and `body` yet. */
  dirty: boolean;
  /** An editor or a tab holds the scroll: from `openDoc` until `closeDoc`. */
  open: boolean;
  /** How many jobs run or wait in `inTurn`. */
  jobs: number;
  readonly inOrder: <Result>(job: () => Promise<Result>) => Promise<Result>;
  /** The file may hold something else than `file` says, since reading or writing it failed. */
  stale: boolean;
  /** Hashes of texts that were handed to the vault without an answer, and so may be in the file. */
  readonly unanswered: Set<string>;
  /** The file is being written. */
  saving: boolean;
  /** The next notice that the application changed the file is about that writing. */
  expectsNotice: boolean;
  /** Why the last save failed. */
  error: string | null;
  timer: ReturnType<typeof setTimeout> | undefined;
}

/** Hears of each text that came from the file, with the new view of the scroll. */
export type ReplaceListener = (body: string, view: DocView) => void;

interface Registration {
  path: string;
  readonly listener: ReplaceListener;
}

/** What one opening of a vault has in memory. A new session begins with nothing. */
interface SessionDocs {
  readonly buffers: Map<string, DocBuffer>;
  readonly registrations: Set<Registration>;
  /** Where scrolls went whose editors may still speak of the old path. */
  readonly moved: Map<string, string>;
}

const docsBySession = new WeakMap<VaultSession, SessionDocs>();

function docsOf(session: VaultSession): SessionDocs {
  let docs = docsBySession.get(session);
  if (!docs) {
    docs = { buffers: new Map(), registrations: new Set(), moved: new Map() };
    docsBySession.set(session, docs);
  }
  return docs;
}

export interface SaveState {
  /** How many scrolls hold text that is not in their files yet. */
  readonly pending: number;
  readonly saving: boolean;
  /** Why a scroll could not be saved; null once all of them are. */
  readonly error: string | null;
  /** When a scroll was last written, in ms. */
  readonly lastSaved: number | null;
}

/** How saving goes in the open vault. */
export const saveState = createStore<SaveState>({
  pending: 0,
  saving: false,
  error: null,
  lastSaved: null,
});

/** All buffers of a session. */
export const buffersOf = (session: VaultSession | null): readonly DocBuffer[] =>
  session ? [...docsOf(session).buffers.values()] : [];

/** Counts the open vault's buffers anew. */
export function countSaves(lastSaved = saveState.get().lastSaved): void {
  const buffers = buffersOf(currentSession());
  const next: SaveState = {
    pending: buffers.filter((buffer) => buffer.dirty).length,
    saving: buffers.some((buffer) => buffer.saving),
    error: buffers.find((buffer) => buffer.error !== null)?.error ?? null,
    lastSaved,
  };
  saveState.set((state) =>
    state.pending === next.pending &&
    state.saving === next.saving &&
    state.error === next.error &&
    state.lastSaved === next.lastSaved
      ? state
      : next,
  );
}

/** The paths of all scrolls that are in memory, whether they have a file or not. */
export const docsInMemory = (session = currentSession()): readonly string[] =>
  buffersOf(session).map((buffer) => buffer.path);

/** The paths of scrolls whose text is not in their files yet. */
export const unsavedDocs = (session = currentSession()): readonly string[] =>
  buffersOf(session)
    .filter((buffer) => buffer.dirty)
    .map((buffer) => buffer.path);

/** The buffer that stands under exactly this path, if there is one. */
export const bufferAt = (session: VaultSession | null, path: string): DocBuffer | undefined =>
  session ? docsOf(session).buffers.get(path) : undefined;

/** The buffer that an editor means, which may not have heard yet that its scroll moved. */
export function editedBuffer(session: VaultSession | null, path: string): DocBuffer | undefined {
  if (!session) return undefined;
  const { buffers, moved } = docsOf(session);
  return buffers.get(path) ?? buffers.get(moved.get(path) ?? '');
}

/** The buffer of a path; a new one knows nothing of its file yet. */
export function bufferFor(session: VaultSession, path: string): DocBuffer {
  const { buffers, moved } = docsOf(session);
  let buffer = buffers.get(path);
  if (!buffer) {
    moved.delete(path);
    const queue = makeQueue();
    buffer = {
      session,
      path,
      file: null,
      front: '',
      body: '',
      reason: null,
      dirty: false,
      open: false,
      jobs: 0,
      inOrder: (job) => queue('', job),
      stale: false,
      unanswered: new Set(),
      saving: false,
      expectsNotice: false,
      error: null,
      timer: undefined,
    };
    buffers.set(path, buffer);
  }
  return buffer;
}

/** Forgets a buffer that nobody shows, listens to or works on, and that holds nothing unsaved. */
export function forgetIfDone(buffer: DocBuffer): void {
  const { buffers, registrations } = docsOf(buffer.session);
  if (buffer.open || buffer.dirty || buffer.jobs > 0) return;
  if ([...registrations].some(({ path }) => path === buffer.path)) return;
  if (buffers.get(buffer.path) === buffer) buffers.delete(buffer.path);
}

export function viewOf(buffer: DocBuffer): DocView {
  const { session, path, body, front, reason } = buffer;
  return {
    session,
    path,
    body,
    props: parseFrontMatter(front).props,
    frontLines: frontLineCount(front),
    readOnly: reason !== null,
    reason,
    missing: reason === 'missing',
  };
}

/**
 * Calls back with the scroll's new body whenever it changed in the file or by a writer, not for the
 * user's own typing; and once soon after this call, since it may have changed since `openDoc`.
 * Returns the way to stop.
 */
export function onDocReplaced(
  path: string,
  listener: ReplaceListener,
  session = currentSession(),
): () => void {
  if (!session) return () => undefined;
  const { registrations } = docsOf(session);
  const registration = { path: editedBuffer(session, path)?.path ?? path, listener };
  registrations.add(registration);
  queueMicrotask(() => {
    const buffer = bufferAt(session, registration.path);
    if (buffer?.file && registrations.has(registration)) listener(buffer.body, viewOf(buffer));
  });
  return () => {
    registrations.delete(registration);
    const buffer = bufferAt(session, registration.path);
    if (buffer) forgetIfDone(buffer);
  };
}

/**
 * Takes in what the file holds now, and the text to show: the same, or one that has the user's newer
 * typing merged into it.
 */
export function adopt(buffer: DocBuffer, file: FileContent, text: string, damaged: boolean): void {
  const { front, body, readOnly } = parseFrontMatter(text);
  const reason = damaged ? 'not-utf8' : readOnly ? 'rich-text' : null;
  const changed = front !== buffer.front || body !== buffer.body || reason !== buffer.reason;
  Object.assign(buffer, { file, front, body, reason, dirty: text !== file.text });
  if (changed) tellReplaced(buffer);
}

function tellReplaced(buffer: DocBuffer): void {
  const { buffers, registrations } = docsOf(buffer.session);
  // Another scroll may have moved to this path while a job was still at work for it.
  if (buffers.get(buffer.path) !== buffer || !buffer.file) return;
  const listening = [...registrations].filter(({ path }) => path === buffer.path);
  for (const { listener } of listening) {
    try {
      listener(buffer.body, viewOf(buffer));
    } catch (error) {
      console.error('[vesk] 바뀐 글을 보여 주지 못했습니다', error);
    }
  }
}

/** Lets buffers and listeners follow files that moved. */
export function followRenames(session: VaultSession, renames: Renames): void {
  const { buffers, registrations, moved } = docsOf(session);
  const moving = [...renames].flatMap(([from, to]) => {
    const buffer = buffers.get(from);
    return buffer ? [{ buffer, to }] : [];
  });
  for (const { buffer } of moving) buffers.delete(buffer.path);
  for (const { buffer, to } of moving) {
    buffer.path = to;
    // Somebody may have found the scroll at its new place already.
    const other = buffers.get(to);
    if (other && !buffer.file) continue;
    if (other?.dirty) giveOwnPath(other);
    // Nobody closes what lies in the trash.
    buffer.open = (buffer.open || other?.open === true) && !to.startsWith('.trash/');
    buffers.set(to, buffer);
  }
  for (const registration of registrations) {
    registration.path = renames.get(registration.path) ?? registration.path;
  }
  for (const [from, to] of moved) moved.set(from, renames.get(to) ?? to);
  for (const [from, to] of renames) moved.set(from, to).delete(to);
  for (const { buffer } of moving) {
    tellReplaced(buffer);
    forgetIfDone(buffer);
  }
}

/** Text without a file gives way to a file that moved to its path: it will be one beside it. */
function giveOwnPath(buffer: DocBuffer): void {
  const { buffers } = docsOf(buffer.session);
  buffer.path = conflictCopyPath(buffer.path, (copy) => buffers.has(copy));
  buffers.set(buffer.path, buffer);
}
