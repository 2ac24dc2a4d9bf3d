/** Whether a line begins with a date such as "2025. 11. 4.", which Markdown takes for an item's number. */
export const beginsWithDate = (line: string): boolean => /^\s*\d{4}\. ?\d{1,2}\./.test(line);

const itemHead = /^[\s>]*(?:[-*+]|\d+[.)])[ \t]+(?:\[[ xX/]\][ \t]?)?/;

/** Where an item's words begin in its line, behind marker and box; 0 for a line that is no item. */
export const wordsStart = (line: string): number =>
  beginsWithDate(line) ? 0 : (itemHead.exec(line)?.[0].length ?? 0);
