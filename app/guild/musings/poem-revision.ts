import { day } from '~/base/durations';
import { readVaultText, writeVaultText } from '~/vault/files/files';
import { isListed } from '~/vault/files/file-list';
import type { VaultSession } from '~/vault/session';

import { drawWeighted } from '../words/draws';
import { chooseBestPoem } from './poem-choice';
import type { Revision } from './poem-prompts';
import { poemBody, revisedMarkdown } from './poem-scroll';
import { listPoems, longestPoem, patchPoem, poemKind, poemsFile, type Poem } from './poems';

/** How much an old piece wants to be looked at again: more with time, less with each revision. */
function revisionWeight(
  { at, touched = at, revised = 0 }: Pick<Poem, 'at' | 'touched' | 'revised'>,
  now: number,
): number {
  const age = now - touched;
  return age < 3 * day ? 0 : (1 - Math.exp(-age / (7 * day))) / (1 + revised);
}

export const pickPoemToRevise = (servantId: string, now: number, random: number): Poem | null =>
  drawWeighted(
    listPoems(poemsFile.store.get(), servantId).filter(
      ({ kept }) => kept !== undefined && isListed(kept),
    ),
    (poem) => revisionWeight(poem, now),
    random,
  );

/**
 * Lets a poem be written anew and keeps the best text, in its scroll and in the file of poems. Null when the old
 * one is the best, and when the user has changed it: then it is theirs.
 */
export async function revisePoem(
  session: VaultSession,
  poem: Poem,
  makeRevisions: (body: string) => Promise<readonly Revision[]>,
  now: number,
): Promise<Revision | null> {
  const { id, servant, kept = '', revised = 0, before = [] } = poem;
  const touch = (more: Partial<Poem> = {}) =>
    poemsFile.update((file) => patchPoem(file, id, { ...more, touched: now }), session);

  const file = await readVaultText(kept, session).catch(() => null);
  const body = poemBody(file?.text ?? '');
  const isOwn = body !== '' && body === poem.text.trim();
  const revisions = isOwn ? await makeRevisions(body) : [];
  const best =
    revisions.length > 0
      ? await chooseBestPoem(servant, [{ text: body, what: '' }, ...revisions], [], {
          kind: poemKind(poem),
          except: id,
        })
      : null;
  if (!file || !best || best.text === body) {
    await touch();
    return null;
  }
  const count = revised + 1;
  await writeVaultText(kept, revisedMarkdown(file.text, best.text, count), file.hash, session);
  await touch({
    text: best.text.slice(0, longestPoem),
    revised: count,
    before: [body.slice(0, longestPoem), ...before].slice(0, 3),
  });
  return best;
}
