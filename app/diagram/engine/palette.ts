import { contrastInk, sanitizeColour } from './colours';
import { configSection, type DataMap, type DataValue, type DiagramConfig } from './config';
import { createScope } from './scope';
import { escapeXml } from './svg-text';

/** The series colours that a theme gives one drawing. */
export interface Palette {
  /** Declarations of `--dravik-series-1` to `-8`, each after a semicolon, for a `style` attribute. */
  readonly style: string;
  /** The ink that reads on each colour. */
  readonly inks: readonly (string | undefined)[];
}

/** How many series colours there are before they repeat. */
const seriesCount = 8;

const noPalette: Palette = { style: '', inks: [] };

interface PaletteRule {
  colours(theme: DataMap): readonly DataValue[];
  /** The colours fill all slots by turns. */
  readonly repeat?: boolean;
}

const numbered =
  (name: string, first: number): PaletteRule['colours'] =>
  (theme) =>
    Array.from({ length: seriesCount }, (_, slot) => theme.get(`${name}${first + slot}`) ?? null);

const rules: ReadonlyMap<string, PaletteRule> = new Map<string, PaletteRule>([
  ['pie', { colours: numbered('pie', 1) }],
  ['gitGraph', { colours: numbered('git', 0) }],
  ['timeline', { colours: numbered('cScale', 0) }],
  ['radar', { colours: numbered('cScale', 0) }],
  ['treemap', { colours: numbered('cScale', 0) }],
  ['mindmap', { colours: numbered('cScale', 1) }],
  ['venn', { colours: (theme) => numbered('venn', 1)(theme).filter(Boolean), repeat: true }],
  ['xychart', { colours: plotColours, repeat: true }],
]);

function plotColours(theme: DataMap): readonly string[] {
  const list = configSection(theme, 'xyChart').get('plotColorPalette');
  return typeof list === 'string' ? splitAtCommas(list) : [];
}

/** Commas inside parentheses belong to a colour. */
function splitAtCommas(list: string): readonly string[] {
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

export function paletteFor(type: string, config: DiagramConfig): Palette {
  const rule = rules.get(type);
  const colours = rule?.colours(configSection(config, 'themeVariables')) ?? [];
  if (!rule || colours.length === 0) return noPalette;

  let style = '';
  const inks = Array.from({ length: seriesCount }, (_, slot) => {
    const colour = sanitizeColour(colours[rule.repeat ? slot % colours.length : slot]);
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
