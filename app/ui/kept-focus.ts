import { useEffect, useLayoutEffect, useRef, type RefObject } from 'react';

/** Finds who gets the focus in each place. */
const places = new WeakMap<Node, (gap: Range) => HTMLElement | undefined>();

/** Around what has the focus. When that is taken away, the browser leaves the range at the gap. */
let holder: Range | undefined;

/**
 * For an element whose parts come and go: when the one that has the focus is taken away, the focus goes on to what
 * `next` finds there. Of several that is the one behind the gap, or else the last. Without `next` it is the place
 * itself, which needs a `tabIndex`. Of places inside each other the innermost that is left counts, and whatever
 * takes the focus by itself comes first.
 */
export function useKeptFocus<Place extends HTMLElement>(next = ''): RefObject<Place | null> {
  const place = useRef<Place>(null);
  // After every drawing: the element may come later than the component.
  useLayoutEffect(() => {
    const { current: element } = place;
    if (element) places.set(element, (gap) => (next ? findNext(element, next, gap) : element));
  });
  useEffect(startWatching, []);
  return place;
}

function findNext(place: HTMLElement, next: string, gap: Range): HTMLElement | undefined {
  const found = [...place.querySelectorAll<HTMLElement>(next)];
  return found.find((element) => gap.comparePoint(element, 0) > 0) ?? found.at(-1);
}

const isLost = (): boolean => document.activeElement === document.body;

/** One watcher serves all places, so that they agree on who is the innermost. It stays as long as the page. */
function startWatching(): void {
  if (holder) return;
  holder = document.createRange();
  hold();
  document.addEventListener('focusin', hold);
  document.addEventListener('focusout', (event) => queueMicrotask(() => letGo(event)), true);
  new MutationObserver(passOn).observe(document.body, { childList: true, subtree: true });
}

function hold(): void {
  const { activeElement } = document;
  if (activeElement && !isLost()) holder?.selectNode(activeElement);
}

/**
 * Whoever left for nowhere, as by a press on bare ground, isn't called back when the element goes later. The event
 * comes for elements that are taken away or disabled, too.
 */
function letGo({ target }: FocusEvent): void {
  const isThere = target instanceof Element && target.isConnected && !target.matches(':disabled');
  if (isThere && isLost()) holder?.setEnd(document, 0);
}

function passOn(): void {
  if (!holder?.collapsed) return;
  let place: Node | null = holder.startContainer;
  while (place && isLost()) {
    places.get(place)?.(holder)?.focus({ preventScroll: true });
    place = place.parentNode;
  }
}
