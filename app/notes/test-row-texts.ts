const boxes = new Map([
  ['false', '[ ]'],
  ['mixed', '[/]'],
  ['true', '[x]'],
]);

/**
 * For tests: the rows of a screen as they are read, such as "[x] -finished- 14:00". Late ones begin with "!", and the
 * thread of a project ends its rows, as "|2".
 */
export const rowTexts = (selector: string, within: ParentNode = document): string[] =>
  Array.from(within.querySelectorAll<HTMLElement>(selector), (shown) => {
    const row = shown.cloneNode(true);
    row.normalize();
    const words = shown.matches('.is-late, :has(.is-late)') ? ['!'] : [];
    const parts = document.createTreeWalker(row, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT);
    while (parts.nextNode()) {
      const { currentNode: part } = parts;
      const text = part.nodeValue?.trim() ?? '';
      if (part instanceof Element) words.push(boxes.get(part.ariaChecked ?? '') ?? '');
      else words.push(part.parentElement?.matches('.vk-done') ? `-${text}-` : text);
    }
    const { thread } = shown.dataset;
    return [...words, thread ? `|${thread}` : ''].filter(Boolean).join(' ');
  });
