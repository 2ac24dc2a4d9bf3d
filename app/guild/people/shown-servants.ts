import {
  desktopShell,
  isSecondaryWindow,
  type ShownServant,
  type ViewRecord,
} from '~/base/desktop-door';
import { joinStops } from '~/base/join-stops';
import { engineHost } from '~/base/servant-door';
import { createStore } from '~/base/store';
import { jsonFilesWritten } from '~/vault/files/json-file';
import { currentSession, vaultState, type VaultSession } from '~/vault/session';

import { getServants, servantsLoaded, subscribeServantList } from './servants-file';

const shown = createStore<ReadonlySet<string>>(new Set());

/** The servants whose characters stand on the desktop. */
export const shownMascots = shown.get;
export const useShownMascots = (): ReadonlySet<string> => shown.use();

/** Whether this window can have characters stand there. */
export const canShowMascot = (): boolean =>
  desktopShell()?.setMascotVisible !== undefined && engineHost() !== undefined;

/** What is shown follows the shell's windows, so that it changes a moment later. */
export async function setMascotShown({ id, name }: ShownServant, isShown: boolean): Promise<void> {
  await desktopShell()?.setMascotVisible?.({ id, name }, isShown);
}

/** Tells the desktop shell who the servants are, and follows who of them stands on the desktop. */
export function startMascots(): () => void {
  const shell = desktopShell();
  if (!shell?.setServants || isSecondaryWindow()) return () => undefined;

  let told = '';
  const tell = () => {
    const servants = getServants().map(({ id, name }) => ({ id, name }));
    const list = JSON.stringify(servants);
    if (list === told) return;
    told = list;
    shell.setServants?.(servants).catch(() => {
      // The next change tells them again.
      if (told === list) told = '';
    });
  };
  const tellChange = () => {
    if (servantsLoaded()) tell();
  };
  let vault: VaultSession | null = null;
  /** The first servants of a new vault stand in no file, so that no change tells them. */
  const followVault = async () => {
    const session = currentSession();
    if (session === vault || vaultState.get().phase !== 'ready') return;
    vault = session;
    if (session) await jsonFilesWritten(session);
    if (session?.isOpen) tell();
  };
  const follow = (windows: readonly ViewRecord[]) => {
    const standing = windows.filter(({ kind }) => kind === 'mascot');
    shown.set(new Set(standing.flatMap(({ servantId }) => servantId || [])));
  };
  const stops = [
    subscribeServantList(tellChange),
    vaultState.subscribe(() => void followVault()),
    shell.onWindows?.(follow),
  ];
  void followVault();
  shell.getWindows?.().then(follow, () => undefined);
  return joinStops(stops);
}
