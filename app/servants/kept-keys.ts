import { useEffect, useRef, type RefObject } from 'react';

/**
 * For a place where a change of `state` may take the element that has the keys: they go on to the one that
 * `selector` finds there.
 */
export function useKeptKeys<Place extends HTMLElement>(
  state: unknown,
  selector: string,
): RefObject<Place | null> {
  const place = useRef<Place>(null);
  const before = useRef(state);
  useEffect(() => {
    const hasChanged = before.current !== state;
    before.current = state;
    if (!hasChanged || document.activeElement !== document.body) return;
    place.current?.querySelector<HTMLElement>(selector)?.focus({ preventScroll: true });
  }, [state, selector]);
  return place;
}
