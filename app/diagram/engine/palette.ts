import { contrastInk, sanitizeColour } from './colours';
import { configSection, type DataMap, type DataValue, type DiagramConfig } from './config';
import { createScope } from './scope';
import { escapeXml } from './svg-text';
import type { TypeModule } from './type-module';

/** The series colours that a theme gives one drawing. */
interface Palette {
  /** Declarations of `--dravik-series-1` to `-8`, each after a semicolon, for a `style` attribute. */
  readonly style: string;
  /** The ink that reads on each colour. */
  readonly inks: readonly (string | undefined)[];
}

/** How many series colours there are before they repeat. */
export const seriesCount = 8;

const noPalette: Palette = { style: '', inks: [] };

/** The colours that a theme numbers, from `first` on. */
export const numberedColours =
  (name: string, first: number) =>
  (theme: DataMap): readonly DataValue[] =>
    Array.from({ length: seriesCount }, (_, slot) => theme.get(`${name}${first + slot}`) ?? null);

/** The colours by turns, until all series have one. */
export const repeatedColours = (colours: readonly DataValue[]): readonly DataValue[] =>
  Array.from({ length: seriesCount }, (_, slot) => colours[slot % colours.length] ?? null);

/** The colours of a list written with commas; those inside parentheses belong to a colour. */
export function listedColours(list: string): readonly string[] {
  const parts = [''];
  let depth = 0;
  for (const char of list) {
    if (char === '(') depth++;
    else if (char === ')') depth--;
    if (char === ',' && depth === 0) parts.push('');
    else parts.push((parts.pop() ?? '') + char);
  }
  return parts.map((part) => part.trim());
}

export function paletteFor(
  { themeColours }: Pick<TypeModule, 'themeColours'>,
  config: DiagramConfig,
): Palette {
  const colours = themeColours?.(configSection(config, 'themeVariables')) ?? [];
  let style = '';
  const inks = colours.slice(0, seriesCount).map((value, slot) => {
    const colour = sanitizeColour(value);
    if (colour === undefined) return undefined;
    style += `;--dravik-series-${slot + 1}:${colour}`;
    return contrastInk(`;fill:${colour}`);
  });
  return style ? { style: escapeXml(style), inks } : noPalette;
}

const palette = createScope(noPalette);

/** Draws the step with these series colours. */
export const withPalette = <Result>(colours: Palette, step: () => Result): Result =>
  palette.run(colours, step);

/** The declarations that the drawing's root carries. */
export const paletteStyle = (): string => palette.value.style;

/** The fill attribute of a text on a series colour; empty when the theme doesn't set that colour. */
export function seriesInkAttr(index: number): string {
  const ink = palette.value.inks[((index % seriesCount) + seriesCount) % seriesCount];
  return ink ? ` fill="${ink}"` : '';
}
