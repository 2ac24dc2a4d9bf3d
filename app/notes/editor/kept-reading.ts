import { type Input, TreeFragment } from '@lezer/common';
import type { MarkdownParser } from '@lezer/markdown';

const chunk = 512;

/** Where the line begins that stands before the line of a position; 0 when there is none. */
function lineBefore(input: Input, position: number): number {
  let breaks = 0;
  for (let end = position; end > 0; end -= chunk) {
    const start = Math.max(0, end - chunk);
    const text = input.read(start, end);
    for (let at = text.length - 1; at >= 0; at--) {
      if (text[at] === '\n' && ++breaks === 2) return start + at + 1;
    }
  }
  return 0;
}

/**
 * Lets the parser keep what it knows up to the line before a change. By itself it goes back to the
 * last blank line, and reads a long scroll without one again with every key.
 */
export const keepingReading = (parser: MarkdownParser): MarkdownParser =>
  parser.configure({
    wrap: (_parse, input, fragments, ranges) => {
      const kept = fragments.flatMap((fragment) => {
        if (!fragment.openEnd) return fragment;
        const { from, tree, offset, openStart } = fragment;
        const end = lineBefore(input, fragment.to);
        return end > from ? new TreeFragment(from, end, tree, offset, openStart, false) : [];
      });
      return parser.createParse(input, kept, ranges);
    },
  });
