import type { ShellBridge } from '~/base/desktop-door';

/** How often the shell hears that the user works in the page, in ms. */
const rest = 30_000;

/** Tells the shell when the user comes to this window, works in it and leaves: not every system does. */
export function tellUserHere({ request }: ShellBridge): void {
  let told = -rest;
  const tell = (here: boolean) => {
    told = performance.now();
    request('activity.here', { here }).catch(() => undefined);
  };
  const work = () => {
    if (performance.now() - told >= rest) tell(true);
  };
  window.addEventListener('focus', () => tell(true));
  window.addEventListener('blur', () => tell(false));
  window.addEventListener('keydown', work, true);
  window.addEventListener('pointerdown', work, true);
}
