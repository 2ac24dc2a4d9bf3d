/** The order of vault paths: by UTF-16 code units, the same on every device. */
export const byCodeUnit = (a: string, b: string): number => (a < b ? -1 : a > b ? 1 : 0);

const korean = new Intl.Collator('ko');

/** The order in which names are shown: the Korean alphabet first. */
export const byKorean = (a: string, b: string): number => korean.compare(a, b);
