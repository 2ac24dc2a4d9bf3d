/** Keys that write, remove or open something. The others may go on wherever they lead. */
const actingKeys: ReadonlySet<string> = new Set(['Enter', ' ', 'Delete', 'Backspace']);

/**
 * Lets a key that is held act only where it went down, and press a button only once. Who opens a scroll with Enter
 * would write empty lines into it, who removes a row would lose those that take its place, and who is asked by the
 * button itself would have answered. Returns the way to stop.
 */
export function startHeldKeys(): () => void {
  let wentDownAt: EventTarget | null = null;
  const goesOn = ({ key, target }: KeyboardEvent) =>
    target === wentDownAt &&
    !(key === 'Enter' && target instanceof Element && target.matches('button, a'));
  const onKeyDown = (event: KeyboardEvent) => {
    if (!event.repeat) wentDownAt = event.target;
    else if (actingKeys.has(event.key) && !goesOn(event)) {
      event.preventDefault();
      event.stopImmediatePropagation();
    }
  };
  window.addEventListener('keydown', onKeyDown, { capture: true });
  return () => window.removeEventListener('keydown', onKeyDown, { capture: true });
}
