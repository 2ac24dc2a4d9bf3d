import { useEffect, useRef, type FocusEvent } from 'react';

/**
 * For a place that also changes by itself: when the element that has the keys is taken away with a change of `state`,
 * they go on to the one that `selector` finds there. Whoever left the place before isn't called back.
 */
export function useHeldKeys(state: unknown, selector: string) {
  const place = useRef<HTMLDivElement>(null);
  const holder = useRef<Element | null>(null);
  useEffect(() => {
    const isGone = holder.current?.isConnected === false;
    if (!isGone || document.activeElement !== document.body) return;
    place.current?.querySelector<HTMLElement>(selector)?.focus({ preventScroll: true });
  }, [state, selector]);
  return {
    ref: place,
    onFocus({ target }: FocusEvent<HTMLElement>) {
      holder.current = target;
    },
  };
}
