import { isSecondaryWindow } from '~/base/desktop-door';
import { fieldsOf } from '~/base/fields';
import { createStore } from '~/base/store';
import { confirm } from '~/ui/dialogs';
import { closeOwnerLayers } from '~/ui/layers';
import { vaultState, type VaultSession } from '~/vault/session';
import { appSettings } from '~/workspace/settings';
import { takeOffStyleLayers } from '~/workspace/look/style-layers';

/** The script of a plug-in as it is now. */
export interface ModeScript {
  readonly folder: string;
  /** Of its content. */
  readonly hash: string;
}

/** What the user said about a script on this device. It holds for that content alone. */
interface Verdict extends ModeScript {
  /** The vault's key. */
  readonly vault: string;
  readonly mayRun: boolean;
}

function isVerdict(saved: unknown): saved is Verdict {
  const { vault, folder, hash, mayRun } = fieldsOf(saved);
  return (
    [vault, folder, hash].every((text) => typeof text === 'string') && typeof mayRun === 'boolean'
  );
}

const verdicts = createStore<readonly Verdict[]>([], {
  key: 'vesk-mode-consent-v1',
  restore: (saved) => (Array.isArray(saved) ? saved.filter(isVerdict) : []),
});

const verdictOn = (vault: string, { folder, hash }: ModeScript): boolean | undefined =>
  verdicts
    .get()
    .find((known) => known.vault === vault && known.folder === folder && known.hash === hash)
    ?.mayRun;

function remember(vault: string, scripts: readonly ModeScript[], mayRun: boolean): void {
  const isMeant = (known: Verdict) =>
    known.vault === vault && scripts.some(({ folder }) => folder === known.folder);
  verdicts.set((all) => [
    ...all.filter((known) => !isMeant(known)),
    ...scripts.map(({ folder, hash }) => ({ vault, folder, hash, mayRun })),
  ]);
}

/** Whether the user wants none of the vault's plug-ins here: then they aren't asked about new ones either. */
function restsHere(all: readonly Verdict[], vault: string): boolean {
  const here = all.filter((known) => known.vault === vault);
  return here.length > 0 && here.every(({ mayRun }) => !mayRun);
}

const question = 'vesk:mode-consent';
/** What could end the quotation in which a name stands, or turn the text around it. */
const foreignMarks = /[\s“”\p{Bidi_Control}]+/gu;

/**
 * Asks about the scripts that the user doesn't know as they are. A vault can come from anybody, also later and
 * piece by piece, and its plug-ins can do all that Vesk can.
 */
export async function askAboutScripts(
  session: VaultSession,
  scripts: readonly (ModeScript & { readonly name: string })[],
): Promise<void> {
  const { key } = session;
  const unknown = scripts.filter((script) => verdictOn(key, script) === undefined);
  // Other windows neither ask nor remember: the main window does.
  if (unknown.length === 0 || restsHere(verdicts.get(), key) || isSecondaryWindow()) return;
  const isFirst = !verdicts.get().some(({ vault }) => vault === key);
  // The names come from the vault, too: they must not pass for words of Vesk.
  const list = unknown.map(({ name }) => `“${name.replaceAll(foreignMarks, ' ')}”`).join(' · ');
  // Above another vault the question would seem to be about that one.
  const stop = vaultState.subscribe(() => session.isOpen || closeOwnerLayers(question));
  const putOn = takeOffStyleLayers();
  const mayRun = await confirm(
    '모드는 Vesk와 같은 권한으로 돌아요. 이 볼트를 믿을 때만 돌리세요.\n\n' +
      `${isFirst ? '켜 둔 모드' : '새로 왔거나 바뀐 모드'}: ${list}`,
    {
      title: isFirst ? '이 볼트의 모드를 돌릴까요?' : '이 모드도 돌릴까요?',
      ok: '돌리기',
      cancel: '쉬게 두기',
      danger: true,
      owner: question,
    },
  );
  putOn();
  stop();
  if (session.isOpen) remember(key, unknown, mayRun);
}

/** Whether the user has allowed this very script. */
export const mayRunScript = ({ key }: VaultSession, script: ModeScript): boolean =>
  verdictOn(key, script) === true;

/** Extends the user's yes to what became of a script while it ran. */
export const allowEdited = ({ key }: VaultSession, script: ModeScript): void =>
  remember(key, [script], true);

/** For screens: whether plug-ins run on this device, unless the user refused those of the open vault. */
export function useModesOnDevice(): boolean {
  const isOn = appSettings.use((settings) => settings.modes);
  const key = vaultState.use((vault) => vault.key);
  return verdicts.use((all) => !restsHere(all, key)) && isOn;
}

/** For screens: whether the user lets this plug-in of the open vault rest while others run. */
export function useIsRefused(folder: string): boolean {
  const key = vaultState.use((vault) => vault.key);
  return verdicts.use((all) =>
    all.some((known) => known.vault === key && known.folder === folder && !known.mayRun),
  );
}

/** Has the user asked again about the plug-ins of a vault that they refused, or about one of them. */
export const forgetRefusal = (key: string, folder?: string): void =>
  verdicts.set((all) =>
    all.filter(
      (known) =>
        known.mayRun || known.vault !== key || (folder !== undefined && known.folder !== folder),
    ),
  );
