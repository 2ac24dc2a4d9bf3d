import { decodeEntities } from './entities';

/** One character that may not stand in an SVG text: controls, halves of surrogate pairs, non-characters. */
export const controlCharPattern =
  /(?![\t\n\r\u0080-\u009f])[\p{Control}\p{Surrogate}\ufffe\uffff]/u;

const unsafeChar = new RegExp(`[&<>"]|${controlCharPattern.source}`, 'u');
const unsafeChars = new RegExp(unsafeChar.source, 'gu');

const escapes: ReadonlyMap<string, string> = new Map([
  ['&', '&amp;'],
  ['<', '&lt;'],
  ['>', '&gt;'],
  ['"', '&quot;'],
]);

/** A text as SVG text content or as a value between double quotes. */
export const escapeXml = (text: string): string =>
  unsafeChar.test(text) ? text.replace(unsafeChars, (char) => escapes.get(char) ?? '') : text;

/** `escapeXml` for text of the diagram's source, which may hold entity placeholders. */
export const escapeSourceText = (text: string): string => escapeXml(decodeEntities(text));

const hundredths = Array.from({ length: 100 }, (_, rest) => {
  if (rest === 0) return '';
  return `.${rest % 10 === 0 ? rest / 10 : String(rest).padStart(2, '0')}`;
});

/** A coordinate or size with at most two decimals. */
export function svgNum(value: number): string {
  const rounded = Math.round(value * 100);
  if (rounded === 0) return '0';
  const size = Math.abs(rounded);
  if (!(size < 1e11)) return String(rounded / 100);
  const text = `${Math.floor(size / 100)}${hundredths[size % 100]}`;
  return rounded < 0 ? `-${text}` : text;
}
