import { onPageHide } from '~/base/page-life';

import { currentSession, vaultState, type VaultSession } from '../session';
import {
  adopt,
  bufferFor,
  buffersOf,
  noFile,
  saveState,
  type FileContent,
} from './document-buffers';
import { noteUnanswered, saveSoon, textOf } from './document-saving';
import { withLineEndsOf, withLineFeeds } from './line-ends';

/** What was typed and not saved, and what was last known of the file. */
interface UnsavedText extends Omit<FileContent, 'text'> {
  readonly path: string;
  readonly typed: string;
  /** Hashes of texts that were on their way to the file. */
  readonly unanswered: readonly string[];
}

/**
 * A page ends before its last save can reach the disk: a shell finishes what it was sent, but a save
 * begins with questions that nobody hears the answers to. What was typed in that last second stays in
 * the browser, and the next page that opens the vault goes on with it.
 */
export function startUnsavedTexts(): () => void {
  let followed: VaultSession | null = null;
  let isKept = false;

  const keep = () => {
    if (!followed) return;
    const texts = unsavedTexts(followed);
    if (texts.length > 0 || isKept) writeRecord(followed, texts);
    isKept = texts.length > 0;
  };
  const followVault = () => {
    const session = currentSession();
    if (session === followed) return;
    // What could not be saved was given up when the vault was left.
    if (followed && isKept) writeRecord(followed, []);
    followed = session;
    isKept = session !== null && takeUp(session);
  };
  const stops = [
    onPageHide(keep),
    // Most hidden pages go on, and save.
    saveState.subscribe(() => isKept && keep()),
    vaultState.subscribe(followVault),
  ];
  followVault();
  return () => {
    for (const stop of stops) stop();
  };
}

const unsavedTexts = (session: VaultSession): readonly UnsavedText[] =>
  buffersOf(session)
    .filter((buffer) => buffer.dirty)
    .map((buffer) => {
      const { hash, raw, bom } = buffer.file ?? noFile;
      const unanswered = [...buffer.unanswered];
      return { path: buffer.path, typed: textOf(buffer), hash, raw, bom, unanswered };
    });

/** Goes on where the page before stopped, as if the user had just typed it. False when it left nothing. */
function takeUp(session: VaultSession): boolean {
  const texts = readRecord(session);
  for (const { path, typed, hash, raw, bom, unanswered } of texts) {
    const buffer = bufferFor(session, path);
    adopt(buffer, { hash, text: withLineFeeds(raw), raw, bom }, typed, false);
    // The page before may have written it after all, or what was typed until shortly before.
    for (const sent of unanswered) buffer.unanswered.add(sent);
    void noteUnanswered(buffer, withLineEndsOf(raw, typed), bom);
    saveSoon(buffer);
  }
  return texts.length > 0;
}

const recordKey = ({ key }: VaultSession): string => `vesk:unsaved:${key}`;

function writeRecord(session: VaultSession, texts: readonly UnsavedText[]): void {
  try {
    if (texts.length > 0) localStorage.setItem(recordKey(session), JSON.stringify(texts));
    else localStorage.removeItem(recordKey(session));
  } catch {
    // Where the browser stores no more, that last second is lost.
  }
}

function readRecord(session: VaultSession): readonly UnsavedText[] {
  try {
    const texts: unknown = JSON.parse(localStorage.getItem(recordKey(session)) ?? '[]');
    return Array.isArray(texts) ? texts.filter(isUnsavedText) : [];
  } catch {
    return [];
  }
}

function isUnsavedText(value: unknown): value is UnsavedText {
  const {
    path,
    typed,
    hash,
    raw,
    bom,
    unanswered,
  }: { readonly [Field in keyof UnsavedText]?: unknown } = Object(value);
  return (
    [path, typed, raw].every((field) => typeof field === 'string') &&
    (hash === null || typeof hash === 'string') &&
    typeof bom === 'boolean' &&
    Array.isArray(unanswered)
  );
}
