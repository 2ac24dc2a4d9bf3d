import { entityPlaceholders } from '../../engine/entities';
import type { StyleBits, TextMeasurer } from '../../engine/text-style';
import { layoutLabel, lineBreaks } from './label-layout';
import type { LabelLayout } from './label-types';

/** A label whose tags and icons are text. Line breaks and entities are still read. */
export const layoutPlainLabel = (
  text: string | undefined,
  measurer: TextMeasurer,
  size: number,
  maxWidth: number,
  style: StyleBits = 0,
): LabelLayout =>
  layoutLabel(
    text?.replace(/<(?!\/?br\s*\/?>)/gi, '&lt;').replaceAll(':fa-', '&colon;fa-'),
    false,
    measurer,
    size,
    maxWidth,
    style,
  );

/** Each character of the label as it will be drawn; line breaks and entities are written with several. */
const characters = new RegExp(
  `${lineBreaks.source}|${entityPlaceholders.source}|&#?\\w+;|[\\ud800-\\udbff][\\udc00-\\udfff]|[^]`,
  'g',
);
const endsWord = (character: string) => /^\s/.test(character) || lineBreaks.test(character);

/** A plain label in which words that are too long are broken too. */
export function layoutPlainLabelHardWrap(
  text: string | undefined,
  measurer: TextMeasurer,
  size: number,
  maxWidth: number,
  style: StyleBits = 0,
): LabelLayout {
  const label = layoutPlainLabel(text, measurer, size, maxWidth, style);
  if (!text || label.width <= maxWidth) return label;

  let wordWidth = 0;
  const broken = text.replace(characters, (character) => {
    if (endsWord(character)) {
      wordWidth = 0;
      return character;
    }
    const isEntity = character.length > 2;
    const width = measurer.width(isEntity ? 'x' : character, size, style);
    const isTooWide = wordWidth > 0 && wordWidth + width > maxWidth;
    wordWidth = isTooWide ? width : wordWidth + width;
    return isTooWide ? `\n${character}` : character;
  });
  return layoutPlainLabel(broken, measurer, size, maxWidth, style);
}
