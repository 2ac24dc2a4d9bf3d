/** The order of vault paths: by UTF-16 code units, the same on every device. */
export const byCodeUnit = (a: string, b: string): number => (a < b ? -1 : a > b ? 1 : 0);

/** The index at which a text stands, or would stand, in a list in the order of code units. */
export function placeIn(sorted: readonly string[], text: string): number {
  let start = 0;
  let end = sorted.length;
  while (start < end) {
    const middle = (start + end) >> 1;
    if ((sorted[middle] ?? '') < text) start = middle + 1;
    else end = middle;
  }
  return start;
}

const korean = new Intl.Collator('ko');

/** The order in which names are shown: the Korean alphabet first. */
export const byKorean = (a: string, b: string): number => korean.compare(a, b);
