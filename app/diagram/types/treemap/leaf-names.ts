import type { StyleBits, TextMeasurer } from '../../engine/text-style';
import { fitTextWidth } from '../../kit/drawing/text-fitting';

/** A name as it stands in its tile. */
interface FittedName {
  readonly lines: readonly string[];
  readonly size: number;
}

/**
 * Fits a name into a leaf; `height` is the sum of the sizes that lines may have. It stands in one line, unless several can
 * show it larger or whole.
 */
export function fitName(
  name: string,
  { width, height }: { readonly width: number; readonly height: number },
  most: number,
  least: number,
  measurer: TextMeasurer,
  style: StyleBits,
): FittedName | undefined {
  if (most < least || most > height) return undefined;
  const line = fitTextWidth(name, width, most, least, measurer, style);
  if (line?.text === name && line.size === most) return { lines: [name], size: most };

  const smallest = line?.text === name ? line.size + 1 : least;
  for (let size = most; size >= smallest; size--) {
    const lines = wrapWords(name, width, (text) => measurer.width(text, size, style));
    if (lines && lines.length * size <= height) return { lines, size };
  }
  return line && { lines: [line.text], size: line.size };
}

/** The words in lines; nothing when one of them is too wide. */
function wrapWords(
  text: string,
  maxWidth: number,
  widthOf: (text: string) => number,
): readonly string[] | undefined {
  const lines: string[] = [];
  for (const word of text.split(/\s+/)) {
    const joined = `${lines.at(-1) ?? ''} ${word}`.trimStart();
    if (lines.length > 0 && widthOf(joined) <= maxWidth) lines.splice(-1, 1, joined);
    else if (widthOf(word) <= maxWidth) lines.push(word);
    else return undefined;
  }
  return lines;
}
