import { controlCharPattern, escapeXml } from '../../engine/svg-text';

/** The author's style declarations as attribute texts. */
export interface CompiledStyle {
  /** The `style` attribute of a filled shape, with a blank before it; empty when nothing is declared. */
  readonly shape: string;
  /** The same for strokes without a fill. */
  readonly line: string;
  /** The same for texts. */
  readonly text: string;
  readonly stroke?: string | undefined;
  readonly bold: boolean;
  readonly italic: boolean;
  readonly fontSize?: number | undefined;
}

export const emptyStyle: CompiledStyle = {
  shape: '',
  line: '',
  text: '',
  bold: false,
  italic: false,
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
  ['letter-spacing', 'letter-spacing'],
  ['word-spacing', 'word-spacing'],
  ['opacity', 'opacity'],
]);

const unsafeValue = new RegExp(
  `(?:url|expression)\\s*\\(|javascript:|@import|image-set|/\\*|[<>{};\\\\]|${controlCharPattern.source}`,
  'iu',
);

const largestFont = 200;

/**
 * Turns declarations such as "fill:#f9f" into attribute texts. Later ones win. Unknown properties and values that could
 * reach beyond their declaration are left out.
 */
export function compileStyles(declarations: readonly string[]): CompiledStyle {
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
    if (textProperty !== undefined) text.set(textProperty, value);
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
    bold: isBold(text.get('font-weight')),
    italic: text.get('font-style') === 'italic',
    fontSize: pixels(text.get('font-size')),
  };
}

function styleAttribute(declarations: ReadonlyMap<string, string>): string {
  if (declarations.size === 0) return '';
  const list = Array.from(declarations, ([property, value]) => `${property}:${value};`);
  return ` style="${escapeXml(list.join(''))}"`;
}

const isBold = (weight = '') => weight === 'bold' || weight === 'bolder' || Number(weight) >= 600;

function pixels(size = ''): number | undefined {
  const number = Number(/^([\d.]+)(?:px)?$/.exec(size)?.[1]);
  return number > 0 && number <= largestFont ? number : undefined;
}
