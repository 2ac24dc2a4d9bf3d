import { fieldsOf, jsonIn, numberOr } from '~/base/fields';
import { readSaved } from '~/base/saved-value';

const key = 'vesk-window-place';

/**
 * Opens the main window as the user has left it. The browser forgets that when there are dots in the address, and what
 * it is told as it starts holds for all its windows, those of characters too.
 */
export function keepWindowPlace(): void {
  const [visit] = performance.getEntriesByType('navigation');
  const isReload = visit instanceof PerformanceNavigationTiming && visit.type !== 'navigate';
  if (!isReload) openAtLastPlace();
  window.addEventListener('pagehide', () => {
    // A minimised window has no place.
    if (document.hidden) return;
    const place = { x: screenX, y: screenY, width: outerWidth, height: outerHeight };
    localStorage.setItem(key, JSON.stringify(place));
  });
}

function openAtLastPlace(): void {
  const { x, y, width, height } = fieldsOf(jsonIn(readSaved(key)));
  const { availWidth, availHeight } = screen;
  resizeTo(
    Math.min(numberOr(width, 1440), availWidth),
    Math.min(numberOr(height, 900), availHeight),
  );
  if (typeof x === 'number' && typeof y === 'number') moveTo(x, y);
}
