import { withLineEndsOf, withLineFeeds } from '~/base/line-ends';
import { mergeText } from '~/base/line-merge';
import { joinFrontMatter, parseFrontMatter } from '~/grammar/front-matter';
import { scrollEnding } from '~/grammar/scroll-names';
import { changeDoc } from '~/vault/documents/documents';
import { readVaultText, writeVaultText } from '~/vault/files/files';
import type { VaultSession } from '~/vault/session';

import { ToldTexts, type ToldText } from './told-texts';

/**
 * How a plug-in reads and writes the vault's files. It always writes a whole text, made from one that it had
 * some time ago: in a scroll, what others wrote there since then stays.
 */
export function modeFiles(session: VaultSession) {
  const known = new ToldTexts();
  return {
    /** The plug-in sees what an editor shows. */
    tellBody: (path: string, text: string): void => known.tell({ path, text, isBody: true }),
    async read(path: string): Promise<string | null> {
      const file = await readVaultText(path, session);
      if (scrollEnding.test(path)) known.tell({ path, text: file?.text ?? '', isBody: false });
      return file?.text ?? null;
    },
    async write(path: unknown, text: unknown): Promise<void> {
      if (typeof path !== 'string') throw new TypeError('어느 파일에 쓸지 경로가 없어요');
      if (typeof text !== 'string') throw new TypeError(noText(path, text));
      if (!scrollEnding.test(path)) {
        const file = await readVaultText(path, session);
        await writeVaultText(path, text, file?.hash ?? null, session);
        return;
      }
      const source = known.sourceOf(path, text);
      const written = { path, text, isBody: source?.isBody ?? false };
      known.tell(written);
      try {
        await changeDoc(path, (found) => changedText(path, source, text, found), session);
      } catch (error) {
        known.forget(written);
        throw error;
      }
    },
  };
}

/** Mostly a function that lacks its `return`, or a promise that nobody awaited. */
function noText(path: string, text: unknown): string {
  const kind = text instanceof Promise ? 'Promise' : text === null ? 'null' : typeof text;
  return `${path} 에 쓸 것이 글이 아니라 ${kind} 예요. return 이나 await 가 빠지지 않았나요?`;
}

/** Brings into a file what the plug-in changed in its source. Without one its text replaces all that is there. */
function changedText(
  path: string,
  source: ToldText | undefined,
  text: string,
  found: string | null,
): string {
  if (found === null || !source) return text;
  const join = source.isBody ? joinBody : mergeText;
  const next = join(withLineFeeds(source.text), withLineFeeds(text), withLineFeeds(found));
  // Too much differs to be joined: the plug-in has to read the scroll again.
  if (next === null) throw new Error(`FILE_CHANGED: ${path}`);
  return withLineEndsOf(found, next);
}

/** Properties that the plug-in didn't see stay, beside those that it may have set. */
function joinBody(before: string, mine: string, theirs: string): string | null {
  const [own, file] = [parseFrontMatter(mine), parseFrontMatter(theirs)];
  const body = mergeText(before, own.body, file.body);
  const hasBoth = own.front !== '' && file.front !== '';
  const front = hasBoth ? mergeText('---\n---\n', own.front, file.front) : own.front + file.front;
  return body === null || front === null ? null : joinFrontMatter(front, body);
}
