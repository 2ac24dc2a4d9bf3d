import type { Size } from './placement';

/**
 * The size of a window that shows so much of its page. The browser zooms all of Vesk's windows together, and a window
 * has no frame at its sides to speak of.
 */
export function windowAround(page: Size): Size {
  const zoom = outerWidth / innerWidth;
  const bar = outerHeight - innerHeight * zoom;
  return { width: Math.round(page.width * zoom), height: Math.round(page.height * zoom + bar) };
}

/** Hears when the user zooms, in this window or in another. */
export function onZoom(listener: () => void): void {
  let ratio = devicePixelRatio;
  window.addEventListener('resize', () => {
    if (devicePixelRatio === ratio) return;
    ratio = devicePixelRatio;
    listener();
  });
}
