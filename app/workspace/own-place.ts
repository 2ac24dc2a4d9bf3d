import { joinStops } from '~/base/join-stops';
import { onPageHide } from '~/base/page-life';
import { vaultState } from '~/vault/session';

import { restoreShell, shellStore } from './shell-state';
import { currentLayout, restoreLayouts, tabLayoutStore } from './tabs/tabs';

const record = 'vesk:own-place';

/**
 * Lets each tab of the browser go on at its own stage, with its own scrolls, when it is loaded again. What all windows
 * share is where the last of them was. Comes before a vault opens.
 */
export function startOwnPlace(): () => void {
  try {
    const own: unknown = JSON.parse(sessionStorage.getItem(record) ?? '');
    const { stage } = restoreShell(own);
    const { byVault } = restoreLayouts(own);
    shellStore.set((shell) => ({ ...shell, stage }));
    tabLayoutStore.set((all) => ({ byVault: { ...all.byVault, ...byVault } }));
  } catch {
    // A new window goes on where the last one was.
  }
  return joinStops([tabLayoutStore.subscribe(notePlace), onPageHide(notePlace)]);
}

function notePlace(): void {
  const { key } = vaultState.get();
  if (key === '') return;
  const place = { stage: shellStore.get().stage, byVault: { [key]: currentLayout() } };
  try {
    sessionStorage.setItem(record, JSON.stringify(place));
  } catch {
    // Then it goes on as a new window does.
  }
}
