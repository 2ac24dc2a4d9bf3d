import type { Line, MarkdownConfig } from '@lezer/markdown';

import { readItem } from './lists/list-items';

/** So far in a line is code to the base grammar, or goes on with the words above. */
const codeIndent = 4;

const isDeep = (line: Line): boolean => line.indent >= line.baseIndent + codeIndent;
const readDeepItem = (line: Line) => (isDeep(line) ? readItem(line.text.slice(line.pos)) : null);

/**
 * Takes indented lines for the text or the items that they are everywhere else in the house: code stands between fences. Two
 * presses of Tab would show the marks of a paragraph, and quests in a list with tabs would lose their boxes together with the
 * item above them.
 */
export const indentedLines: MarkdownConfig = {
  parseBlock: [
    {
      name: 'IndentedLine',
      before: 'IndentedCode',
      parse(context, line) {
        // A fence so deep would have no end.
        if (!isDeep(line) || /^(?:`{3}|~{3})/.test(line.text.slice(line.pos))) return false;
        const item = readDeepItem(line);
        const { pos, baseIndent, basePos } = line;
        line.moveBase(item ? pos + item.marker.length + 1 : pos);
        if (!item) return null;
        const { marker } = item;
        const start = context.lineStart + pos;
        const list = /^\d/.test(marker) ? 'OrderedList' : 'BulletList';
        context.startComposite(list, basePos, marker.charCodeAt(marker.length - 1));
        context.startComposite('ListItem', basePos, line.baseIndent - baseIndent);
        context.addElement(context.elt('ListMark', start, start + marker.length));
        return null;
      },
      leaf: () => ({
        nextLine(context, line, leaf) {
          if (!readDeepItem(line)) return false;
          const { start, content, parsers } = leaf;
          if (parsers.some((parser) => parser.finish(context, leaf))) return true;
          const words = context.parser.parseInline(content, start);
          const end = start + content.length;
          context.addLeafElement(leaf, context.elt('Paragraph', start, end, words));
          return true;
        },
        finish: () => false,
      }),
    },
  ],
};
