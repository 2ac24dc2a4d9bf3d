import { useEffect, useRef, useState } from 'react';

import type { TalkLine } from '~/guild/talk/talk-lines';
import { announce } from '~/ui/announce';

type SaidLine = Pick<TalkLine, 'id' | 'text' | 'at' | 'status' | 'error'>;

/** Lines that were told: two screens may show the same talk. */
const told = new WeakSet<SaidLine>();

/**
 * Tells screen readers what is said before the user's eyes, each line when it is whole. `speakerOf` gives no name for
 * lines that nobody needs to hear.
 */
export function useToldLines<Line extends SaidLine>(
  lines: readonly Line[],
  speakerOf: (line: Line) => string | undefined,
): void {
  const [openedAt] = useState(Date.now);
  const known = useRef(new Map<string, SaidLine['status']>());
  useEffect(() => {
    for (const line of lines) {
      const { id, text, at, status, error } = line;
      const before = known.current.get(id);
      const isNew = before === undefined ? at >= openedAt : before === 'running';
      known.current.set(id, status);
      const speaker = speakerOf(line);
      const words = error ?? text;
      if (!isNew || status === 'running' || !speaker || words === '' || told.has(line)) continue;
      told.add(line);
      announce(`${speaker}: ${words}`);
    }
    // oxlint-disable-next-line react/exhaustive-deps -- names don't make lines new
  }, [lines]);
}
