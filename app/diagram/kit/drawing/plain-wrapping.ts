import { isSpaceCode } from '../../engine/character-tests';
import type { StyleBits, TextMeasurer } from '../../engine/text-style';
import { labelOfLines } from './label-lines';
import type { LabelLayout } from './label-types';

/** A label of text exactly as it stands, without any markup. Words that are too long are broken. */
export function wrapPlainText(
  text: string,
  measurer: TextMeasurer,
  size: number,
  maxWidth: number,
  style: StyleBits = 0,
): LabelLayout {
  const widthOf = (part: string) => measurer.width(part, size, style);
  const lines = text ? text.split('\n').flatMap((line) => wrapLine(line, widthOf, maxWidth)) : [];
  const runs = lines.map((line) => [{ text: line, style, width: widthOf(line) }]);
  return labelOfLines(runs, size, Math.round(size * 1.5));
}

function wrapLine(line: string, widthOf: (text: string) => number, maxWidth: number): string[] {
  const characters = Array.from(line);
  const lines: string[] = [];
  let rest = 0;
  do {
    const taken = fittingCount(characters, rest, widthOf, maxWidth);
    const end = rest + taken;
    const cut = end < characters.length ? wordStart(characters, rest, end) : end;
    const text = characters.slice(rest, cut).join('');
    lines.push(cut < characters.length ? text.trimEnd() || text : text);
    rest = cut;
    while (rest < characters.length && isSpace(characters[rest])) rest++;
  } while (rest < characters.length);
  return lines;
}

/** How many characters from `start` on fit into the width; at least one. */
export function fittingCount(
  characters: readonly string[],
  start: number,
  widthOf: (text: string) => number,
  maxWidth: number,
): number {
  const rest = characters.length - start;
  const fits = (count: number) =>
    widthOf(characters.slice(start, start + count).join('')) <= maxWidth;
  let tooMany = 1;
  while (tooMany <= rest && fits(tooMany)) {
    if (tooMany === rest) return rest;
    tooMany = Math.min(tooMany * 2, rest);
  }
  let fitting = Math.floor(tooMany / 2);
  while (fitting + 1 < tooMany) {
    const middle = (fitting + tooMany) >> 1;
    if (fits(middle)) fitting = middle;
    else tooMany = middle;
  }
  return Math.max(1, fitting);
}

/** The place before `end` where a line may be cut: behind its last blank, else in the word. */
function wordStart(characters: readonly string[], start: number, end: number): number {
  if (isSpace(characters[end])) return end;
  for (let at = end - 1; at > start; at--) {
    if (isSpace(characters[at])) return at + 1;
  }
  return end;
}

const isSpace = (character = '') => isSpaceCode(character.charCodeAt(0));
