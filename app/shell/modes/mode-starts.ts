import { fieldsOf } from '~/base/fields';
import { windowId } from '~/base/window-id';
import { isWindowGoneWithin } from '~/base/window-life';
import type { VaultSession } from '~/vault/session';

const prefix = 'vesk-mode-start/';
/** What a plug-in put into the page is drawn by then, and its first timers have run. In ms. */
const settled = 1_000;
const endsWithin = 3_000;

/**
 * Notes on this device that a plug-in is being started. One over which the page hangs would do so at each opening and
 * keep the vault shut. Returns what is called when the start is over.
 */
export function noteStart({ key: vault }: VaultSession, folder: string): () => void {
  const window = windowId();
  const name = `${prefix}${window}/${folder}`;
  const forget = () => {
    localStorage.removeItem(name);
    removeEventListener('pagehide', forget);
  };
  localStorage.setItem(name, JSON.stringify({ vault, folder, window }));
  // A page that can still tell its end doesn't hang.
  addEventListener('pagehide', forget);
  return () => void setTimeout(forget, settled);
}

/** The folders of the plug-ins with which a window of this vault ended while it started them. Each is told once. */
export async function takeHungStarts(session: VaultSession): Promise<readonly string[]> {
  const hung: string[] = [];
  for (const name of Object.keys(localStorage)) {
    if (!name.startsWith(prefix)) continue;
    const { vault, folder, window } = fieldsOf(JSON.parse(localStorage.getItem(name) ?? 'null'));
    if (vault !== session.key || window === windowId()) continue;
    if (!(await isWindowGoneWithin(String(window), endsWithin))) continue;
    localStorage.removeItem(name);
    hung.push(String(folder));
  }
  return hung;
}
