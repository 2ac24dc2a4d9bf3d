import { useEffect, useRef, useState, type RefObject } from 'react';

import type { TalkLine } from '~/guild/talk/talk-lines';
import { announce, isSeen } from '~/ui/announce';

export type SaidLine = Pick<TalkLine, 'id' | 'text' | 'at' | 'status' | 'error'>;

/** Lines that were told: two screens may show the same talk. */
const told = new WeakSet<SaidLine>();

/**
 * Tells screen readers what is said at a place before the user's eyes, each line when it is whole. `speakerOf` gives no
 * name for lines that nobody needs to hear.
 */
export function useToldLines<Line extends SaidLine>(
  place: RefObject<Element | null>,
  lines: readonly Line[],
  speakerOf: (line: Line) => string | undefined,
): void {
  const [openedAt] = useState(Date.now);
  /** Whether a line was still growing when it was last seen. */
  const known = useRef(new Map<string, boolean>());
  useEffect(() => {
    for (const line of lines) {
      const { id, text, at, status, error } = line;
      const isGrowing = status === 'running';
      const isNew = known.current.get(id) ?? at >= openedAt;
      known.current.set(id, isGrowing);
      const speaker = speakerOf(line);
      const words = error ?? text;
      if (!isNew || isGrowing || !speaker || words === '' || told.has(line)) continue;
      if (!isSeen(place.current)) continue;
      told.add(line);
      announce(`${speaker}: ${words}`);
    }
    // oxlint-disable-next-line react/exhaustive-deps -- names don't make lines new
  }, [lines]);
}
