/**
 * For what takes a while to open and then takes the focus: watches the user from now on. The function that it
 * returns ends that, and tells whether they have meanwhile gone by a key or a press to what has the focus now.
 * A focus that moved without them, as when a dialog closes, doesn't count.
 */
export function watchFocus(): () => boolean {
  const watching = new AbortController();
  const { signal } = watching;
  let isActing = false;
  let reached: EventTarget | null = null;
  const act = (event: Event) => {
    // Letters that are typed too early find something in a list. They are meant for what is to come.
    if (event instanceof KeyboardEvent && /^\S$/u.test(event.key)) return;
    isActing = true;
    // The focus follows the key or press before anything else happens.
    setTimeout(() => (isActing = false));
  };
  for (const type of ['keydown', 'mousedown']) {
    window.addEventListener(type, act, { capture: true, signal });
  }
  const reach = ({ target }: FocusEvent) => {
    if (isActing) reached = target;
  };
  window.addEventListener('focusin', reach, { signal });
  return () => {
    watching.abort();
    return reached !== null && reached === document.activeElement;
  };
}
