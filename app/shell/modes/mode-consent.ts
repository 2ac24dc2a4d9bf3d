import { isSecondaryWindow } from '~/base/desktop-door';
import { createStore } from '~/base/store';
import { confirm } from '~/ui/dialogs';
import { closeOwnerLayers } from '~/ui/layers';
import { vaultState, type VaultSession } from '~/vault/session';
import { appSettings } from '~/workspace/settings';
import { wearStyleLayers } from '~/workspace/look/style-layers';

/** A vault's key, and whether the user lets its plug-ins run on this device. */
type Answer = readonly [vault: string, mayRun: boolean];

const isAnswer = (saved: unknown): saved is Answer =>
  Array.isArray(saved) && typeof saved[0] === 'string' && typeof saved[1] === 'boolean';

const answers = createStore<readonly Answer[]>([], {
  key: 'vesk-mode-consent-v1',
  restore: (saved) => (Array.isArray(saved) ? saved.filter(isAnswer) : []),
});

const answerFor = (key: string): boolean | undefined =>
  answers.get().find(([vault]) => vault === key)?.[1];

const question = 'vesk:mode-consent';
/** What could end the quotation in which a name stands, or turn the text around it. */
const foreignMarks = /[\s“”\p{Bidi_Control}]+/gu;

/**
 * Whether the vault's plug-ins may run here. A vault can come from anybody, and its plug-ins can do all
 * that Vesk can: so the user is asked, once for each vault.
 */
export async function mayRunModes(
  session: VaultSession,
  names: readonly string[],
): Promise<boolean> {
  const { key } = session;
  const answered = answerFor(key);
  // Other windows neither ask nor remember: the main window does.
  if (answered !== undefined || isSecondaryWindow()) return answered ?? false;
  // The names come from the vault, too: they must not pass for words of Vesk.
  const list = names.map((name) => `“${name.replaceAll(foreignMarks, ' ')}”`).join(' · ');
  // Above another vault the question would seem to be about that one.
  const stop = vaultState.subscribe(() => session.isOpen || closeOwnerLayers(question));
  wearStyleLayers(false);
  const mayRun = await confirm(
    `모드는 Vesk와 같은 권한으로 돌아요. 이 볼트를 믿을 때만 돌리세요.\n\n켜 둔 모드: ${list}`,
    {
      title: '이 볼트의 모드를 돌릴까요?',
      ok: '돌리기',
      cancel: '쉬게 두기',
      danger: true,
      owner: question,
    },
  );
  wearStyleLayers(true);
  stop();
  if (!session.isOpen) return false;
  answers.set((others) => [...others, [key, mayRun]]);
  return mayRun;
}

/** For screens: whether plug-ins run on this device, unless the user refused those of the open vault. */
export function useModesOnDevice(): boolean {
  const isOn = appSettings.use((settings) => settings.modes);
  const key = vaultState.use((vault) => vault.key);
  return answers.use(() => answerFor(key) !== false) && isOn;
}

/** Has the user asked again about a vault whose plug-ins they refused. */
export const forgetRefusal = (key: string): void =>
  answers.set((all) => all.filter(([vault, mayRun]) => vault !== key || mayRun));
