import { isFileChanged } from '~/base/error-text';
import { mergeText } from '~/base/line-merge';
import { scrollEnding } from '~/grammar/scroll-names';
import { withMark } from '~/vault/documents/line-ends';
import { readVaultText, writeVaultText } from '~/vault/files/files';
import type { VaultSession } from '~/vault/session';

/** What a plug-in last read or wrote in a scroll; nothing when it did neither. */
type KnownText = string | undefined;

/**
 * How a plug-in reads and writes the vault's files. It always writes a whole text, made from one that it had
 * some time ago: in a scroll, what others wrote there since then stays.
 */
export function modeFiles(session: VaultSession) {
  /** By path. While the plug-in writes, nobody knows yet which text the next one has to be compared with. */
  const known = new Map<string, KnownText | Promise<KnownText>>();
  return {
    async read(path: string): Promise<string | null> {
      const file = await readVaultText(path, session);
      if (scrollEnding.test(path)) known.set(path, file?.text ?? '');
      return file?.text ?? null;
    },
    async write(path: string, text: string): Promise<void> {
      const before = known.get(path);
      const writing = writeChange(path, before, text, session);
      const after = writing.then(
        () => text,
        () => before,
      );
      if (scrollEnding.test(path)) known.set(path, after);
      await writing;
    },
  };
}

const mostAttempts = 5;

/** Brings the change from `known` to `text` into the file. With nothing known the text replaces all that is there. */
async function writeChange(
  path: string,
  known: KnownText | Promise<KnownText>,
  text: string,
  session: VaultSession,
): Promise<void> {
  const base = await known;
  for (let attempt = 1; ; attempt++) {
    const file = await readVaultText(path, session);
    const isJoined = file !== null && base !== undefined;
    const next = isJoined ? mergeText(base, text, file.text) : text;
    // Too much differs to be joined: the plug-in has to read the scroll again.
    if (next === null) throw new Error(`FILE_CHANGED: ${path}`);
    try {
      await writeVaultText(path, withMark(next, isJoined && file.bom), file?.hash ?? null, session);
      return;
    } catch (error) {
      if (base === undefined || !isFileChanged(error) || attempt === mostAttempts) throw error;
    }
  }
}
