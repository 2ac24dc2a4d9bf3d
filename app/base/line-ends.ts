import { diffLines } from './line-diff';

/** The text with every line end as a line feed, as the editor holds it. */
export const withLineFeeds = (text: string): string =>
  text.includes('\r') ? text.replace(/\r\n?/g, '\n') : text;

/** The text as it is stored: with the mark that the file began with. */
export const withMark = (text: string, bom: boolean): string => (bom ? `\uFEFF${text}` : text);

/**
 * Gives a text the line ends of the file that it came from: lines that stayed or changed keep their own, new ones
 * take the end that the file uses most.
 */
export function withLineEndsOf(file: string, text: string): string {
  if (!file.includes('\r')) return text;
  const ends = file.match(/\r\n?|\n/g) ?? [];
  const usual = mostCommon(ends);
  if (ends.every((end) => end === usual)) return text.replaceAll('\n', usual);

  const stored: string[] = [];
  let next = 0;
  let replaced: string[] = [];
  for (const { kind, text: line } of diffLines(withLineFeeds(file), text)) {
    const own = kind === '+' ? replaced.shift() : ends[next++];
    if (kind === '-') replaced.push(own ?? usual);
    else stored.push(line, own ?? usual);
    if (kind === '=') replaced = [];
  }
  // The last line has none.
  return stored.slice(0, -1).join('');
}

function mostCommon(ends: readonly string[]): string {
  const count = (end: string) => ends.filter((other) => other === end).length;
  return ['\r\n', '\n', '\r'].reduce((best, end) => (count(end) > count(best) ? end : best));
}
