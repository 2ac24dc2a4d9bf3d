import { appLog } from '~/base/app-log';
import { encodeUtf8, sha256Hex } from '~/base/bytes';
import { errorText, isFileChanged } from '~/base/error-text';
import { mergeText } from '~/base/line-merge';
import { joinFrontMatter } from '~/grammar/front-matter';
import { conflictCopyPath } from '~/grammar/vault-paths';

import { readVaultText, writeVaultText, type VaultText } from '../files/files';
import { currentSession, vaultState } from '../session';
import {
  adopt,
  buffersOf,
  countSaves,
  editedBuffer,
  forgetIfDone,
  noFile,
  type DocBuffer,
  type FileContent,
} from './document-buffers';
import { withLineEndsOf, withLineFeeds } from './line-ends';

const autosaveDelay = 1_000;
const retryDelay = 5_000;
const mostAttempts = 3;
const mostRounds = 20;

/** The scroll's whole text as it is now, front matter included. */
export const textOf = ({ front, body }: DocBuffer): string => joinFrontMatter(front, body);

/** The text as it is stored: with the mark that the file began with. */
const withMark = (text: string, bom: boolean): string => (bom ? `\uFEFF${text}` : text);

/**
 * Runs what reads or writes the buffer's file, one job after another, while typing goes on. So a job
 * finds what it knew of the file unchanged after each wait, and must look again only at the text.
 */
export async function inTurn<Result>(
  buffer: DocBuffer,
  job: () => Promise<Result>,
): Promise<Result> {
  buffer.jobs++;
  try {
    return await buffer.inOrder(job);
  } finally {
    buffer.jobs--;
    // What a job could not do is tried again: no text may depend on the next key press.
    const isBehind = buffer.dirty || (buffer.stale && buffer.open);
    if (isBehind && buffer.timer === undefined && buffer.session.isOpen) {
      saveSoon(buffer, retryDelay);
    }
    forgetIfDone(buffer);
    if (buffer.file) countSaves();
  }
}

/** Saves the buffer after the pause that follows typing, or after the given one. */
export function saveSoon(buffer: DocBuffer, delay = autosaveDelay): void {
  clearTimeout(buffer.timer);
  buffer.timer = setTimeout(() => {
    buffer.timer = undefined;
    if (buffer.session.isOpen) void saveBuffer(buffer);
  }, delay);
}

/**
 * Writes what was typed now. Resolves to whether the file holds everything; a failure is told by
 * `saveState`, and the text is kept and tried again.
 */
export async function saveDoc(path: string, session = currentSession()): Promise<boolean> {
  const buffer = editedBuffer(session, path);
  return buffer ? saveBuffer(buffer) : true;
}

export async function saveBuffer(buffer: DocBuffer): Promise<boolean> {
  await inTurn(buffer, () => writeTyping(buffer));
  return !buffer.dirty;
}

/**
 * Saves all that was typed, side by side, and waits for changes and moves that are under way. What
 * can't be saved stays, and `unsavedDocs` names it.
 */
export async function flushAll(session = currentSession()): Promise<void> {
  // Typing may go on while the files are written; who waits for this relies on nothing being left.
  for (let round = 0; round < mostRounds; round++) {
    const waiting = buffersOf(session).filter(
      ({ dirty, jobs, error }) => jobs > 0 || (dirty && (round === 0 || error === null)),
    );
    if (waiting.length === 0) return;
    await Promise.all(waiting.map(saveBuffer));
  }
}

/** Takes in the file's current text. Only for jobs that run `inTurn`. */
export async function reloadDoc(buffer: DocBuffer): Promise<void> {
  buffer.stale = true;
  const found = await readVaultText(buffer.path, buffer.session);
  if (found && found.hash !== buffer.file?.hash) await takeIn(buffer, found);
  // What was typed outlives the file: without a hash, the next save writes it anew.
  if (!found && buffer.file) buffer.file = { ...buffer.file, hash: null };
  buffer.stale = false;
}

/** Writes the buffer's text, merging with what others wrote since. Only for jobs that run `inTurn`. */
export async function writeTyping(buffer: DocBuffer): Promise<void> {
  if (!buffer.session.isOpen) return;
  clearTimeout(buffer.timer);
  buffer.timer = undefined;
  try {
    if (buffer.stale && buffer.file && !buffer.dirty) {
      await reloadDoc(buffer).catch(() => undefined);
    }
    for (let attempt = 0; attempt < mostAttempts && buffer.dirty; attempt++) {
      if (!(await writeOnce(buffer))) await reloadDoc(buffer);
    }
    buffer.error = null;
  } catch (error) {
    const text = errorText(error);
    // Every new attempt fails in the same way; one line tells it.
    if (buffer.error !== text) appLog('error', '저장', `${buffer.path} — ${text}`);
    buffer.error = text;
  }
}

/** False when somebody else changed the file since it was read. */
async function writeOnce(buffer: DocBuffer): Promise<boolean> {
  const { hash, text: earlier, raw: earlierRaw, bom } = buffer.file ?? noFile;
  const text = textOf(buffer);
  if (hash !== null && text === earlier && !buffer.stale) {
    buffer.dirty = false;
    return true;
  }
  const raw = withLineEndsOf(earlierRaw, text);
  await noteUnanswered(buffer, raw, bom);
  try {
    buffer.file = { hash: await writeFile(buffer, raw, { hash, bom }), text, raw, bom };
  } catch (error) {
    if (isFileChanged(error)) return false;
    throw error;
  }
  buffer.unanswered.clear();
  buffer.stale = false;
  buffer.dirty = textOf(buffer) !== text;
  countSaves(Date.now());
  return true;
}

/** Notes a text that may be in the file, though no answer said so: then nobody else wrote there. */
export async function noteUnanswered(buffer: DocBuffer, text: string, bom: boolean): Promise<void> {
  buffer.unanswered.add(await sha256Hex(encodeUtf8(withMark(text, bom))));
}

/** Writes the whole file over the version that was read, and returns the new hash. */
async function writeFile(
  buffer: DocBuffer,
  text: string,
  { hash, bom }: Pick<FileContent, 'hash' | 'bom'>,
): Promise<string> {
  buffer.saving = true;
  buffer.expectsNotice = true;
  countSaves();
  try {
    return await writeVaultText(buffer.path, withMark(text, bom), hash, buffer.session);
  } catch (error) {
    // Who knows whether it reached the file.
    buffer.stale = true;
    throw error;
  } finally {
    buffer.saving = false;
    buffer.expectsNotice = false;
    countSaves();
  }
}

/**
 * Writes a text that was made from `found`, or from no file, and shows it beside what was typed
 * meanwhile. Only for jobs that run `inTurn`.
 */
export async function writeOver(
  buffer: DocBuffer,
  found: VaultText | null,
  text: string,
): Promise<void> {
  const { bom } = found ?? noFile;
  const hash = await writeFile(buffer, text, found ?? noFile);
  // The text is in the file. Should joining it with the typing fail now, the next save does it again.
  if (buffer.file) await takeIn(buffer, { text, hash, bom, damaged: false }).catch(() => undefined);
}

/** Brings a text from the file into the buffer, beside what was typed and not saved yet. */
async function takeIn(buffer: DocBuffer, found: VaultText): Promise<void> {
  const { hash, bom, damaged } = found;
  const file: FileContent = { hash, text: withLineFeeds(found.text), raw: found.text, bom };
  if (!buffer.dirty) return adopt(buffer, file, file.text, damaged);

  if (damaged) {
    // Nothing may be written over it, so what was typed gets a file of its own.
    await copyTyping(buffer);
    return adopt(buffer, file, file.text, damaged);
  }
  // A save that seemed to fail may have reached the file: then nobody else wrote there.
  const shared = buffer.unanswered.has(hash) ? file.text : (buffer.file?.text ?? '');
  const merged = mergeText(shared, textOf(buffer), file.text);
  if (merged !== null) return adopt(buffer, file, merged, false);

  // Too much differs to be joined. The other text stays in a copy, and the next save takes its place.
  await writeCopy(buffer, withMark(found.text, bom));
  buffer.file = file;
}

/** Writes what was typed into a copy until the copy holds all of it. */
async function copyTyping(buffer: DocBuffer): Promise<void> {
  let text = textOf(buffer);
  const copy = await writeCopy(buffer, text);
  while (text !== textOf(buffer)) {
    text = textOf(buffer);
    copy.hash = await writeVaultText(copy.path, text, copy.hash, buffer.session);
  }
}

async function writeCopy(
  { path: original, session }: DocBuffer,
  text: string,
): Promise<{ path: string; hash: string }> {
  const taken = new Set(vaultState.get().files);
  for (;;) {
    const path = conflictCopyPath(original, (copy) => taken.has(copy));
    try {
      const hash = await writeVaultText(path, text, null, session);
      appLog('warn', '저장', `${original} — 두 글을 합치지 못해 하나를 따로 남겼다: ${path}`);
      return { path, hash };
    } catch (error) {
      if (!isFileChanged(error)) throw error;
      taken.add(path);
    }
  }
}
