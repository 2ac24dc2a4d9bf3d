/**
 * To be called when something that was pressed goes away. The second press of a double click is meant for it, too, and
 * would otherwise fall on what comes to light there: a new name would be written into the scroll that it opens.
 */
export function holdSecondPress(): void {
  const next = new AbortController();
  const hold = (event: MouseEvent) => {
    if (event.detail < 2) return next.abort();
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  for (const type of ['mousedown', 'click', 'dblclick'] as const) {
    window.addEventListener(type, hold, { capture: true, signal: next.signal });
  }
}
