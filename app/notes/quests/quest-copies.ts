import { saveDoc } from '~/vault/documents/documents';
import { readVaultText } from '~/vault/files/files';
import type { VaultSession } from '~/vault/session';

import { cutQuestBlock, type QuestBlock } from './block-edits';
import type { KnownLine } from './line-edits';
import { editScrollText } from './quest-writers';

/*
 * A quest that leaves its scroll is copied first, written to its new place, and only then taken out:
 * whatever fails on the way, it stands in one of them.
 */

export interface QuestCopy {
  readonly quest: KnownLine;
  readonly block: QuestBlock;
}

/** Copies quests of a scroll, without those whose line is another one now. */
export async function copyQuests(
  path: string,
  quests: readonly KnownLine[],
  session: VaultSession,
): Promise<readonly QuestCopy[]> {
  await saveDoc(path, session);
  const text = (await readVaultText(path, session))?.text ?? '';
  return quests.flatMap((quest) => {
    const cut = cutQuestBlock(text, quest);
    return cut ? [{ quest, block: cut.block }] : [];
  });
}

/** Takes copied quests out of their scroll. Fails when one of them was changed since. */
export const removeQuests = (
  path: string,
  copies: readonly QuestCopy[],
  failure: string,
  session: VaultSession,
): Promise<void> =>
  editScrollText(
    path,
    (text) => {
      let rest = text;
      // From below, so that the lines above keep their places.
      for (const { quest, block } of copies.toSorted((a, b) => b.quest.line - a.quest.line)) {
        const cut = cutQuestBlock(rest, quest);
        if (cut?.block.join('\n') !== block.join('\n')) return null;
        rest = cut.rest;
      }
      return rest;
    },
    failure,
    session,
  );
