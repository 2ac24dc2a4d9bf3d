import type { StyleBits, TextMeasurer } from '../../engine/text-style';

export interface FittedText {
  /** The text, cut with "…" where it had to be. */
  readonly text: string;
  readonly size: number;
  readonly width: number;
}

/** Shrinks a text of one line to a width, then cuts it; nothing when not even one character fits. */
export function fitTextWidth(
  text: string,
  maxWidth: number,
  size: number,
  minSize: number,
  measurer: TextMeasurer,
  style: StyleBits = 0,
): FittedText | undefined {
  if (!text || !(maxWidth > 0)) return undefined;
  const at = (fontSize: number, shown = text): FittedText => ({
    text: shown,
    size: fontSize,
    width: measurer.width(shown, fontSize, style),
  });

  const natural = at(size);
  if (natural.width <= maxWidth) return natural;
  const estimate = Math.floor((size * maxWidth) / natural.width);
  for (let fontSize = Math.max(minSize, estimate); fontSize >= minSize; fontSize--) {
    const fitted = at(fontSize);
    if (fitted.width <= maxWidth) return fitted;
  }

  const characters = Array.from(text);
  const cutAfter = (count: number) =>
    at(minSize, `${characters.slice(0, count).join('').trimEnd()}…`);
  let fitting = 0;
  let tooMany = characters.length;
  while (fitting + 1 < tooMany) {
    const middle = (fitting + tooMany) >> 1;
    if (cutAfter(middle).width <= maxWidth) fitting = middle;
    else tooMany = middle;
  }
  return fitting > 0 ? cutAfter(fitting) : undefined;
}
