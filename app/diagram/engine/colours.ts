/** What the diagrams must know of CSS colours: how bright they are, and how much they cover. */
interface Colour {
  /** Relative luminance, 0 to 1. */
  readonly luminance: number;
  readonly alpha: number;
}

/** Inks for text on a fill of the author's choice; the page may restyle them. */
export const inkOnLight = 'var(--dravik-fg-on-light,#1f1f1f)';
export const inkOnDark = 'var(--dravik-fg-on-dark,#fff)';

const rememberedInks = 1000;

/** At this luminance the dark ink and white have the same contrast. */
const inkThreshold =
  Math.sqrt(1.05 * (luminanceOf([0x1f / 255, 0x1f / 255, 0x1f / 255]) + 0.05)) - 0.05;

const words = (text: string): ReadonlySet<string> => new Set(text.split(' '));

const darkNames = words(
  'black blue blueviolet brown crimson darkblue darkcyan darkgreen darkmagenta darkolivegreen darkorchid ' +
    'darkred darkslateblue darkslategray darkviolet dimgray firebrick forestgreen green indigo maroon ' +
    'mediumblue mediumslateblue mediumvioletred midnightblue navy olive purple rebeccapurple royalblue ' +
    'saddlebrown seagreen sienna slateblue steelblue teal',
);
const lightNames = words(
  'aliceblue antiquewhite aqua aquamarine azure beige bisque blanchedalmond burlywood cadetblue chartreuse ' +
    'chocolate coral cornflowerblue cornsilk cyan darkgoldenrod darkgray darkkhaki darkorange darksalmon ' +
    'darkseagreen darkturquoise deeppink deepskyblue dodgerblue floralwhite fuchsia gainsboro ghostwhite gold ' +
    'goldenrod gray greenyellow honeydew hotpink indianred ivory khaki lavender lavenderblush lawngreen ' +
    'lemonchiffon lightblue lightcoral lightcyan lightgoldenrodyellow lightgray lightgreen lightpink ' +
    'lightsalmon lightseagreen lightskyblue lightslategray lightsteelblue lightyellow lime limegreen linen ' +
    'magenta mediumaquamarine mediumorchid mediumpurple mediumseagreen mediumspringgreen mediumturquoise ' +
    'mintcream mistyrose moccasin navajowhite oldlace olivedrab orange orangered orchid palegoldenrod ' +
    'palegreen paleturquoise palevioletred papayawhip peachpuff peru pink plum powderblue red rosybrown ' +
    'salmon sandybrown seashell silver skyblue slategray snow springgreen tan thistle tomato turquoise violet ' +
    'wheat white whitesmoke yellow yellowgreen',
);

const hexColour = /^#(?:[0-9a-f]{3,4}|[0-9a-f]{6}|[0-9a-f]{8})$/;
const numberPattern = /^([+-]?(?:\d+(?:\.\d+)?|\.\d+)(?:e[+-]?\d+)?)(%|deg|grad|rad|turn)?$/;
const degrees = new Map([
  ['', 1],
  ['deg', 1],
  ['grad', 0.9],
  ['rad', 180 / Math.PI],
  ['turn', 360],
]);

export function parseColour(text: string): Colour | undefined {
  const colour = text.trim().toLowerCase();
  const name = colour.replace('grey', 'gray');
  if (darkNames.has(name)) return { luminance: 0, alpha: 1 };
  if (lightNames.has(name)) return { luminance: 1, alpha: 1 };
  if (hexColour.test(colour)) return hexadecimal(colour.slice(1));
  const [, model, list] = /^(rgb|hsl)a?\(([^()]*)\)$/.exec(colour) ?? [];
  return list === undefined ? undefined : functional(list, model === 'hsl');
}

function hexadecimal(digits: string): Colour {
  const pairs =
    digits.length < 5 ? Array.from(digits, (digit) => digit + digit) : (digits.match(/../g) ?? []);
  const [red = 0, green = 0, blue = 0, alpha = 1] = pairs.map(
    (pair) => Number.parseInt(pair, 16) / 255,
  );
  return { luminance: luminanceOf([red, green, blue]), alpha };
}

/** The inside of `rgb(…)` or `hsl(…)`, with commas or with blanks and a slash. */
function functional(list: string, isHsl: boolean): Colour | undefined {
  const withCommas = list.includes(',');
  const parts = withCommas ? commaParts(list, isHsl) : blankParts(list);
  if (!parts) return undefined;
  const [first = '', second = '', third = '', opacity] = parts;
  const channels = isHsl
    ? hslChannels(first, second, third)
    : [first, second, third].map((part) => share(part, 255));
  const luminance = luminanceOf(channels);
  const alpha = opacity === undefined ? 1 : share(opacity, 1);
  return Number.isNaN(luminance) || Number.isNaN(alpha) ? undefined : { luminance, alpha };
}

function commaParts(list: string, isHsl: boolean): readonly string[] | undefined {
  const parts = list.split(',').map((part) => part.trim());
  if (parts.length !== 3 && parts.length !== 4) return undefined;
  const percentages = parts.slice(0, 3).map((part) => part.endsWith('%'));
  const fits = isHsl
    ? percentages[1] && percentages[2]
    : percentages.every((is) => is === percentages[0]);
  return fits ? parts : undefined;
}

function blankParts(list: string): readonly string[] | undefined {
  const [channels = '', alpha, ...more] = list.split('/').map((part) => part.trim());
  const parts = channels.split(/\s+/);
  if (parts.length !== 3 || more.length > 0) return undefined;
  return (alpha === undefined ? parts : [...parts, alpha]).map((part) =>
    part === 'none' ? '0' : part,
  );
}

/** A plain number as a share of `whole`, or a percentage, from 0 to 1; NaN for anything else. */
function share(text: string, whole: number): number {
  const [, number, unit] = numberPattern.exec(text) ?? [];
  if (number === undefined || (unit !== undefined && unit !== '%')) return NaN;
  return clampShare(Number(number) / (unit ? 100 : whole));
}

function hslChannels(
  hueText: string,
  saturationText: string,
  lightnessText: string,
): readonly number[] {
  const [, hueNumber, unit = ''] = numberPattern.exec(hueText) ?? [];
  const hue = Number(hueNumber) * (degrees.get(unit) ?? NaN);
  const turned = (((hue % 360) + 360) % 360) / 30;
  const saturation = share(saturationText, 100);
  const lightness = share(lightnessText, 100);
  const reach = saturation * Math.min(lightness, 1 - lightness);
  return [0, 8, 4].map((offset) => {
    const place = (offset + turned) % 12;
    return lightness - reach * Math.max(-1, Math.min(place - 3, 9 - place, 1));
  });
}

function luminanceOf(channels: readonly number[]): number {
  const [red = NaN, green = NaN, blue = NaN] = channels.map((channel) =>
    channel <= 0.04045 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4,
  );
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

function clampShare(value: number): number {
  return Math.max(0, Math.min(1, value));
}

/** The fill that a `style` attribute made by `compileStyles` declares. */
export const fillOf = (style: string): string | undefined => /[";]fill:([^;"]*)/.exec(style)?.[1];

/** How much of its fill a style lets through; NaN when it doesn't read. */
function opacityOf(style: string): number {
  let opacity = 1;
  for (const [, value = ''] of style.matchAll(/[";](?:fill-)?opacity:([^;"]*)/g)) {
    opacity *= share(value.trim().toLowerCase(), 1);
  }
  return opacity;
}

const inks = new Map<string, string | undefined>();

/** The ink that reads on a shape's fill; none when the fill is faint or unknown, or the text has its own colour. */
export function contrastInk(shapeStyle: string, textStyle = ''): string | undefined {
  const key = `${shapeStyle}\0${textStyle}`;
  if (!inks.has(key)) {
    if (inks.size > rememberedInks) inks.clear();
    inks.set(key, inkFor(shapeStyle, textStyle));
  }
  return inks.get(key);
}

function inkFor(shapeStyle: string, textStyle: string): string | undefined {
  const fill = fillOf(shapeStyle);
  if (fill === undefined || fillOf(textStyle) !== undefined) return undefined;
  const colour = parseColour(fill);
  if (!colour || !(colour.alpha * opacityOf(shapeStyle) >= 0.5)) return undefined;
  return colour.luminance > inkThreshold ? inkOnLight : inkOnDark;
}

export function hasVisibleFill(style: string): boolean {
  const fill = fillOf(style)?.trim().toLowerCase();
  if (!fill || fill === 'none' || fill === 'transparent') return false;
  const opacity = opacityOf(style);
  return (parseColour(fill)?.alpha ?? 1) * (Number.isNaN(opacity) ? 1 : opacity) > 0;
}

/** The fill attribute of a label on a styled shape: the ink that reads there, else the fallback, else nothing. */
export function labelInkAttr(
  style: { readonly shape: string; readonly text: string },
  fallbackInk?: string,
): string {
  const ink = contrastInk(style.shape, style.text) ?? fallbackInk;
  return ink ? ` fill="${ink}"` : '';
}

const colourFunctions = words(
  'rgb rgba hsl hsla hwb lab lch oklab oklch color color-mix light-dark var',
);

/** The text when it is a plain colour value that may stand in a style, else nothing. */
export function sanitizeColour(value: unknown): string | undefined {
  if (typeof value !== 'string') return undefined;
  const text = value.trim();
  if (text.length > 200 || !/^[\w\s#%.,+\-/()]+$/.test(text)) return undefined;
  const colour = text.toLowerCase();
  const isPlain = colour.includes('(') ? isColourFunction(colour) : isColourWord(colour);
  return isPlain ? text : undefined;
}

function isColourWord(colour: string): boolean {
  const name = colour.replace('grey', 'gray');
  return (
    hexColour.test(colour) ||
    darkNames.has(name) ||
    lightNames.has(name) ||
    colour === 'transparent' ||
    colour === 'currentcolor'
  );
}

function isColourFunction(colour: string): boolean {
  let open = 0;
  for (const char of colour) {
    if (char === '(') open++;
    else if (char === ')' && --open < 0) return false;
  }
  const names = Array.from(colour.matchAll(/([\w-]*)\(/g), ([, name = '']) => name);
  return (
    open === 0 &&
    names.every((name) => colourFunctions.has(name)) &&
    !/var\((?!\s*--dravik-)/.test(colour)
  );
}
