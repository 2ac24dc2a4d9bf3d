import { makeQueue } from '~/base/queue';
import { splitLines } from '~/grammar/lines';
import { saveDoc } from '~/vault/documents/documents';
import { readVaultText } from '~/vault/files/files';
import type { VaultSession } from '~/vault/session';

import { questBlock, type QuestBlock } from './block-edits';
import { linesWithEnds, type KnownLine } from './line-edits';
import { editScrollText } from './quest-writers';

/** A quest as it stands in its scroll, with its parts. */
export interface QuestCopy {
  readonly quest: KnownLine;
  readonly block: QuestBlock;
}

interface QuestDeparture {
  readonly quests: readonly KnownLine[];
  /** Writes the quests to their new place. */
  readonly put: (copies: readonly QuestCopy[]) => Promise<void>;
  /** What is said when one of them was changed before it could be taken out. */
  readonly failure: string;
}

const inOrder = makeQueue();

/**
 * Moves quests out of their scroll and returns how many went: those whose line is another one now
 * stay. They are taken out last, so that whatever fails on the way, each stands in one of the places;
 * and one call after another, so that nothing is taken twice.
 */
export const moveOut = (
  path: string,
  { quests, put, failure }: QuestDeparture,
  session: VaultSession,
): Promise<number> =>
  inOrder(path, async () => {
    const copies = await copyQuests(path, quests, session);
    if (copies.length === 0) return 0;
    await put(copies);
    await editScrollText(path, (text) => withoutCopies(text, copies), failure, session);
    return copies.length;
  });

/** Copies quests of a scroll, without those whose line is another one now. */
export async function copyQuests(
  path: string,
  quests: readonly KnownLine[],
  session: VaultSession,
): Promise<readonly QuestCopy[]> {
  await saveDoc(path, session);
  const lines = splitLines((await readVaultText(path, session))?.text ?? '');
  return quests.flatMap((quest) => {
    const block = questBlock(lines, quest);
    return block ? [{ quest, block }] : [];
  });
}

/** The text without the copied quests. Null when one of them was changed since. */
function withoutCopies(text: string, copies: readonly QuestCopy[]): string | null {
  const lines = splitLines(text);
  const gone = new Set<number>();
  for (const { quest, block } of copies) {
    if (questBlock(lines, quest)?.join('\n') !== block.join('\n')) return null;
    for (const index of block.keys()) gone.add(quest.line + index);
  }
  return linesWithEnds(text)
    .filter((_, line) => !gone.has(line))
    .join('');
}
