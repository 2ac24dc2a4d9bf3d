/** Keys that write, remove or open something. The others may go on wherever they lead. */
const actingKeys: ReadonlySet<string> = new Set(['Enter', ' ', 'Delete', 'Backspace']);

/**
 * Lets a key that is held act only where it went down. Who opens a scroll with Enter would write empty lines into
 * it, and who removes a row would lose those that take its place. Returns the way to stop.
 */
export function startHeldKeys(): () => void {
  let wentDownAt: EventTarget | null = null;
  const onKeyDown = (event: KeyboardEvent) => {
    if (!event.repeat) wentDownAt = event.target;
    else if (event.target !== wentDownAt && actingKeys.has(event.key)) {
      event.preventDefault();
      event.stopImmediatePropagation();
    }
  };
  window.addEventListener('keydown', onKeyDown, { capture: true });
  return () => window.removeEventListener('keydown', onKeyDown, { capture: true });
}
