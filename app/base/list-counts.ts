/** A numbered list, as far as it was read. */
interface List {
  /** What stands before its numbers: blanks, and the signs of a quote. */
  readonly indent: string;
  readonly first: number;
  readonly last: number;
}

/** Stands behind the number of an item that is only counted, and not written on purpose. */
const sign = '\0';

/** How a line begins, perhaps as an item. From 1000 on, its number is rather a year. */
const lineStart = /^([ \t>]*)(?:(0|[1-9]\d{0,2})(\0?)(?=[.)](?:\s|$))|\S)?/gm;

/**
 * Gives each counted item the number with which its list begins, and a sign: so it is the same line, whatever stands above
 * it. `showCounts` counts them again.
 */
export const hideCounts = (text: string): string => recount(text, true);

export const showCounts = (text: string): string =>
  // Others may have joined the item with the line above.
  recount(text, false).replace(/\0(?=[.)])/g, '');

function recount(text: string, isHiding: boolean): string {
  const lists: List[] = [];
  const write = (start: string, indent: string, digits?: string, mark?: string): string => {
    const isItem = digits !== undefined;
    // Deeper lines belong to the item above them; a blank line or any other text ends the list.
    const isOver = (list: List) => {
      const isDeeper = indent.startsWith(list.indent) && !indent.includes('>', list.indent.length);
      return start === indent || !isDeeper || (indent === list.indent && !isItem);
    };
    while (lists.some(isOver)) lists.pop();
    if (!isItem) return start;
    const above = lists.at(-1)?.indent === indent ? lists.pop() : undefined;
    const next = above ? above.last + 1 : Number(digits);
    const number = mark ? next : Number(digits);
    const isCounted = number === next;
    const first = above && isCounted ? above.first : number;
    lists.push({ indent, first, last: number });
    return indent + (isHiding && isCounted ? `${first}${sign}` : number);
  };
  return text.replace(lineStart, write);
}
