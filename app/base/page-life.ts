type Listener = () => void;

/**
 * Calls the listener whenever the page may be about to end: it was hidden, is being left, or the
 * phone sent the app to the background. Work begun then may still finish, but nothing after it.
 */
export function onPageHide(listener: Listener): () => void {
  if (typeof window === 'undefined') return () => undefined;
  const onVisibility = () => {
    if (document.visibilityState === 'hidden') listener();
  };
  document.addEventListener('visibilitychange', onVisibility);
  window.addEventListener('pagehide', listener);
  window.addEventListener('vesk:mobile-pause', listener);
  return () => {
    document.removeEventListener('visibilitychange', onVisibility);
    window.removeEventListener('pagehide', listener);
    window.removeEventListener('vesk:mobile-pause', listener);
  };
}

/**
 * Runs the work at the first idle moment, at the latest after `latest` ms; where the browser can't
 * tell idle moments, after half that time. Returns a function that calls it off.
 */
export function whenIdle(work: Listener, latest = 3000): () => void {
  if (typeof requestIdleCallback === 'function') {
    const id = requestIdleCallback(() => work(), { timeout: latest });
    return () => cancelIdleCallback(id);
  }
  const id = setTimeout(work, latest / 2);
  return () => clearTimeout(id);
}
