import { scrollTitle } from '~/grammar/scroll-names';
import { confirm } from '~/ui/dialogs';
import { onLeaving } from '~/vault/changes';
import { giveUpUnsaved, unsavedDocs } from '~/vault/documents/documents';
import type { VaultSession } from '~/vault/session';

/** Asks before a vault is left with text that could not be saved; a "no" keeps the vault open. */
export const startLeaveQuestion = (): (() => void) => onLeaving(mayDiscard);

async function mayDiscard(session: VaultSession): Promise<boolean> {
  const unsaved = unsavedDocs(session).map(scrollTitle);
  if (unsaved.length === 0) return true;
  const isGivenUp = await confirm(
    `지금 떠나면 아직 저장하지 못한 글이 사라져요.\n\n${unsaved.join('\n')}`,
    {
      title: '저장하지 못한 글이 있어요',
      ok: '버리고 떠나기',
      cancel: '머무르기',
      danger: true,
    },
  );
  if (isGivenUp) giveUpUnsaved(session);
  return isGivenUp;
}
