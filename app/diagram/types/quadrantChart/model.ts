import { DravikError } from '../../engine/dravik-error';
import type { DocumentTexts } from '../../kit/reading/document-texts';

export interface QuadrantModel extends DocumentTexts {
  readonly type: 'quadrantChart';
  /** By the number of the quadrant: 1 is right above, 2 left above, 3 left below, 4 right below. */
  readonly quadrants: Map<number, ChartText>;
  xAxisLeft?: ChartText | undefined;
  xAxisRight?: ChartText | undefined;
  yAxisBottom?: ChartText | undefined;
  yAxisTop?: ChartText | undefined;
  readonly points: QuadrantPoint[];
  readonly classes: Map<string, PointStyle>;
}

export interface ChartText {
  readonly text: string;
  readonly type: 'text' | 'markdown';
}

export interface QuadrantPoint extends PointStyle {
  readonly text: ChartText;
  /** Both from 0 to 1. */
  readonly x: number;
  readonly y: number;
  readonly className: string;
}

export interface PointStyle {
  readonly radius?: number;
  /** Colours are hexadecimal, with or without a number sign. */
  readonly color?: string;
  readonly strokeColor?: string;
  /** In px, with the unit. */
  readonly strokeWidth?: string;
}

export const newQuadrantModel = (): QuadrantModel => ({
  type: 'quadrantChart',
  quadrants: new Map(),
  points: [],
  classes: new Map(),
});

const hexColour = /^#?(?:[0-9a-f]{3}|[0-9a-f]{6})$/i;

interface StyleRule {
  readonly valid: RegExp;
  /** What a valid value is, as errors say it. */
  readonly kind: string;
  readonly read: (value: string) => PointStyle;
}

const styleRules: ReadonlyMap<string, StyleRule> = new Map<string, StyleRule>([
  ['radius', { valid: /^\d+$/, kind: 'number', read: (value) => ({ radius: Number(value) }) }],
  ['color', { valid: hexColour, kind: 'hex code', read: (color) => ({ color }) }],
  [
    'stroke-color',
    { valid: hexColour, kind: 'hex code', read: (strokeColor) => ({ strokeColor }) },
  ],
  [
    'stroke-width',
    {
      valid: /^\d+px$/,
      kind: 'number of pixels (eg. 10px)',
      read: (strokeWidth) => ({ strokeWidth }),
    },
  ],
]);

/** Reads declarations such as "radius: 12". */
export function parsePointStyles(styles: readonly string[]): PointStyle {
  let style: PointStyle = {};
  for (const declaration of styles) {
    const [name = '', written = ''] = declaration.split(':');
    const property = name.trim();
    const value = written.trim();
    const rule = styleRules.get(property);
    if (!rule) throw styleError(`style named ${property} is not supported.`);
    if (!rule.valid.test(value)) {
      throw styleError(
        `value for ${property} ${value} is invalid, please use a valid ${rule.kind}`,
      );
    }
    style = { ...style, ...rule.read(value) };
  }
  return style;
}

const styleError = (message: string) =>
  new DravikError(message, 'semantic', { type: 'quadrantChart' });
