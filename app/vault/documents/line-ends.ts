/** The text with every line end as a line feed, as the editor holds it. */
export const withLineFeeds = (text: string): string =>
  text.includes('\r') ? text.replace(/\r\n?/g, '\n') : text;

/** The text as it is stored: with the mark that the file began with. */
export const withMark = (text: string, bom: boolean): string => (bom ? `\uFEFF${text}` : text);

/**
 * Gives a text the line ends of the file that it came from: the lines before and after what changed
 * keep their own, everything between takes the end that the file uses most.
 */
export function withLineEndsOf(file: string, text: string): string {
  if (!file.includes('\r')) return text;
  const ends = file.match(/\r\n?|\n/g) ?? [];
  const before = withLineFeeds(file).split('\n');
  const after = text.split('\n');
  const shift = before.length - after.length;
  const shorter = Math.min(before.length, after.length);
  let head = 0;
  while (head < shorter && before[head] === after[head]) head++;
  let tail = after.length;
  while (tail > after.length - shorter + head && before[tail - 1 + shift] === after[tail - 1])
    tail--;

  const usual = mostCommon(ends);
  const last = after.length - 1;
  return after
    .map((line, index) => {
      if (index === last) return line;
      const kept = index < head ? ends[index] : index >= tail ? ends[index + shift] : undefined;
      return line + (kept ?? usual);
    })
    .join('');
}

function mostCommon(ends: readonly string[]): string {
  const count = (end: string) => ends.filter((other) => other === end).length;
  return ['\r\n', '\n', '\r'].reduce((best, end) => (count(end) > count(best) ? end : best));
}
