import { linkedScroll } from '~/grammar/links';
import { notice } from '~/ui/notices';
import { createDoc } from '~/vault/documents/documents';
import { vaultState, type VaultSession } from '~/vault/session';
import { openScroll } from '~/workspace/tabs/tabs';

import { imageUrl } from './pictures';

/** What links and pictures of one scroll lead to. */
export interface LinkHost {
  /** What an `<img>` shows for a source; null when there is no such picture. */
  imageUrl(source: string): Promise<string | null>;
  /** Opens a scroll, which is made when no other has its name, or an address outside the vault. */
  openLink(target: string, external: boolean): void;
}

/** Whether an address may be opened outside the vault. */
export const isOpenable = (address: string): boolean => /^(?:https?|mailto|tel):/i.test(address);

function openOutside(address: string): void {
  if (isOpenable(address)) window.open(address, '_blank', 'noopener,noreferrer');
  else notice('웹 주소와 메일, 전화 링크만 열 수 있어요.', { tone: 'warn' });
}

async function openInside(target: string, session: VaultSession): Promise<void> {
  const scroll = linkedScroll(target, vaultState.get().files);
  if (!scroll) return;
  // A file that is there after all, or that can't be made, is told of by the editor that opens it.
  if (!scroll.exists) await createDoc(scroll.path, '', session).catch(() => undefined);
  if (session.isOpen) openScroll(scroll.path);
}

export const linkHost = (path: string, session: VaultSession): LinkHost => ({
  imageUrl: (source) => imageUrl(source, path, session),
  openLink(target, external) {
    if (external) openOutside(target);
    else if (/^www\./i.test(target)) openOutside(`https://${target}`);
    else void openInside(target, session);
  },
});
