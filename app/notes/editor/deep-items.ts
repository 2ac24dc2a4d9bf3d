import type { Line, MarkdownConfig } from '@lezer/markdown';

import { readItem } from './list-items';

/** So far in a line is code to the base grammar, or goes on with the words above. */
const codeIndent = 4;

const readDeepItem = (line: Line) =>
  line.indent < line.baseIndent + codeIndent ? null : readItem(line.text.slice(line.pos));

/**
 * Lets an item be one however far it is indented, as everywhere else in the house. Lists from other programs are indented with
 * tabs: without the item to which they belonged, quests would lose their boxes.
 */
export const deepItems: MarkdownConfig = {
  parseBlock: [
    {
      name: 'DeepItem',
      before: 'IndentedCode',
      parse(context, line) {
        const item = readDeepItem(line);
        if (!item) return false;
        const start = context.lineStart + line.pos;
        const end = line.pos + item.marker.length;
        const { baseIndent, basePos } = line;
        const list = /^\d/.test(item.marker) ? 'OrderedList' : 'BulletList';
        context.startComposite(list, basePos, item.marker.charCodeAt(item.marker.length - 1));
        line.moveBase(end + 1);
        context.startComposite('ListItem', basePos, line.baseIndent - baseIndent);
        context.addElement(context.elt('ListMark', start, start + item.marker.length));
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
