import { useEffect, useRef, type RefObject } from 'react';

interface HeldLine {
  readonly element: Element;
  readonly line: string;
  /** Its day is about to be shown. */
  readonly isSought?: boolean;
}

/**
 * For the element around the days: a line that goes to another day takes its focus along, also to a day that has to be
 * shown first. `dayOf` tells where a line is now.
 */
export function useFollowedLine(
  dayOf: (line: string) => string | null | undefined,
  showDay: (day: string) => void,
): RefObject<HTMLDivElement | null> {
  const page = useRef<HTMLDivElement>(null);
  const held = useRef<HeldLine | null>(null);
  // After each change. A popup that closes gives the focus back without an event.
  useEffect(() => {
    const active = document.activeElement;
    const { element, line = '', isSought = false } = held.current ?? {};
    if (active !== document.body || !element || element.isConnected) {
      const name = page.current?.contains(active) ? active?.closest('[data-line]') : null;
      held.current = name ? { element: name, line: name.getAttribute('data-line') ?? '' } : null;
      return;
    }
    const day = dayOf(line) ?? '';
    // A month shows only the first lines of a full day.
    const places = [`[data-line="${CSS.escape(line)}"]`, `[data-cal-day="${day}"] button`];
    const [place] = places.flatMap(
      (found) => page.current?.querySelector<HTMLElement>(found) ?? [],
    );
    held.current = place || isSought ? null : { element, line, isSought: true };
    if (place) place.focus();
    else if (day !== '' && !isSought) showDay(day);
  });
  return page;
}
