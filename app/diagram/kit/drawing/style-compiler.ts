import { hasVisibleFill } from '../../engine/colours';
import { controlCharPattern, escapeXml, svgNum } from '../../engine/svg-text';
import { StyleBits } from '../../engine/text-style';
import { monoFontVar } from './theme-variables';

/** The author's style declarations as attribute texts. */
export interface CompiledStyle {
  /** The `style` attribute of a filled shape, with a blank before it; empty when nothing is declared. */
  readonly shape: string;
  /** The same for strokes without a fill. */
  readonly line: string;
  /** The same for texts. */
  readonly text: string;
  readonly stroke?: string | undefined;
  /** Labels are laid out in this style and size, so that they fit what is drawn around them. */
  readonly bits: StyleBits;
  readonly fontSize?: number | undefined;
}

export const emptyStyle: CompiledStyle = {
  shape: '',
  line: '',
  text: '',
  bits: 0,
};

const shapeProperties = new Set([
  'fill',
  'fill-opacity',
  'stroke',
  'stroke-width',
  'stroke-dasharray',
  'stroke-dashoffset',
  'stroke-linecap',
  'stroke-linejoin',
  'stroke-opacity',
  'opacity',
  'rx',
  'ry',
]);

/** The properties of texts, each with the one that SVG knows it by. */
const textProperties = new Map([
  ['color', 'fill'],
  ['font-size', 'font-size'],
  ['font-family', 'font-family'],
  ['font-weight', 'font-weight'],
  ['font-style', 'font-style'],
  ['text-decoration', 'text-decoration'],
  ['opacity', 'opacity'],
]);

const unsafeValue = new RegExp(
  `(?:url|expression)\\s*\\(|javascript:|@import|image-set|/\\*|[<>{};\\\\]|${controlCharPattern.source}`,
  'iu',
);

const largestFont = 200;

/**
 * Turns declarations such as "fill:#f9f" into attribute texts. Later ones win. Unknown properties and values that could
 * reach beyond their declaration are left out, and so are fonts whose texts can't be measured. `fontSize` is that of the
 * text around, for sizes that are shares of it.
 */
export function compileStyles(declarations: readonly string[], fontSize = 16): CompiledStyle {
  const shape = new Map<string, string>();
  const text = new Map<string, string>();
  for (const declaration of declarations) {
    const colon = declaration.indexOf(':');
    if (colon < 1) continue;
    const property = declaration.slice(0, colon).trim().toLowerCase();
    const textProperty = textProperties.get(property);
    const isShape = shapeProperties.has(property);
    if (!isShape && textProperty === undefined) continue;
    const value = declaration
      .slice(colon + 1)
      .replace(/!important/gi, '')
      .trim();
    if (!value || unsafeValue.test(value)) continue;
    if (isShape) shape.set(property, value);
    const textValue = textProperty && measurable(textProperty, value, fontSize);
    if (textValue) text.set(textProperty, textValue);
  }
  if (shape.size === 0 && text.size === 0) return emptyStyle;

  const line = new Map(shape);
  line.delete('fill');
  line.delete('fill-opacity');
  return {
    shape: styleAttribute(shape),
    line: styleAttribute(line),
    text: styleAttribute(text),
    stroke: shape.get('stroke'),
    bits:
      (isBold(text.get('font-weight')) ? StyleBits.bold : 0) |
      (text.get('font-style') === 'italic' ? StyleBits.italic : 0) |
      (text.has('font-family') ? StyleBits.monospace : 0),
    fontSize: text.has('font-size') ? Number.parseFloat(text.get('font-size') ?? '') : undefined,
  };
}

/**
 * The same for a node. A colour for its text alone was chosen in one theme: on the drawing's own ground the host can keep it
 * from being as dark, or as light, as that is.
 */
export function compileNodeStyles(
  declarations: readonly string[],
  fontSize?: number,
): CompiledStyle {
  const style = compileStyles(declarations, fontSize);
  if (!style.text.includes('fill:') || hasVisibleFill(style.shape)) return style;
  const text = style.text.replace(
    /([";]fill:)([^;"]*)/,
    '$1oklch(from $2 clamp(var(--dravik-darkest-ink,0),l,var(--dravik-lightest-ink,1)) c h)',
  );
  return { ...style, text };
}

/** The value as it is drawn; nothing for a font that the measurer doesn't know. */
function measurable(property: string, value: string, fontSize: number): string | undefined {
  if (property === 'font-family') return /\bmonospace\b/i.test(value) ? monoFontVar : undefined;
  if (property !== 'font-size') return value;
  const size = pixels(value, fontSize);
  return size === undefined ? undefined : `${svgNum(size)}px`;
}

function styleAttribute(declarations: ReadonlyMap<string, string>): string {
  if (declarations.size === 0) return '';
  const list = Array.from(declarations, ([property, value]) => `${property}:${value};`);
  return ` style="${escapeXml(list.join(''))}"`;
}

const isBold = (weight = '') => weight === 'bold' || weight === 'bolder' || Number(weight) >= 600;

function pixels(size: string, fontSize: number): number | undefined {
  const [, number, unit] = /^([\d.]+)(px|pt|em|%)?$/.exec(size.toLowerCase()) ?? [];
  const scale =
    unit === 'em' ? fontSize : unit === '%' ? fontSize / 100 : unit === 'pt' ? 4 / 3 : 1;
  const length = Number(number) * scale;
  return length > 0 && length <= largestFont ? length : undefined;
}
