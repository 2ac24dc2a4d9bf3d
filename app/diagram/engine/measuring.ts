import type { RenderOptions } from './type-module';
import { StyleBits, type TextMeasurer } from './text-style';

// Advance widths of Helvetica and Helvetica-Bold for the characters 32 to 126, in thousandths of the font size,
// two digits of base 36 each.
const regularWidths =
  '7q7q9vfgfgopij5b9999atg87q997q7qfgfgfgfgfgfgfgfgfgfg7q7qg8g8g8fgs7ijijk2k2ijgzlmk27qdwijfgn5k2lmijlmk2ijgzk2ijq8ijijgz7q7q7qd1fg99fgfgdwfgfg7qfgfg6666dw66n5fgfgfgfg99dw7qfgdwk2dwdwdw9a789ag8';
const boldWidths =
  '7q99d6fgfgopk26m9999atg87q997q7qfgfgfgfgfgfgfgfgfgfg9999g8g8g8gzr3k2k2k2k2ijgzlmk27qfgk2gzn5k2lmijlmk2ijgzk2ijq8ijijgz997q99g8fg99fggzfggzfg99gzgz7q7qfg7qopgzgzgzgzatfg99gzfglmfgfgdwat7satg8';

const monospaceWidth = 600;
const otherWidth = 580;

/** Subscripts and superscripts are drawn smaller by this factor. */
const shiftScale = 1.2;

/** How many texts a font description remembers before it begins anew. */
const rememberedTexts = 20_000;

const readWidths = (digits: string) =>
  Uint16Array.from({ length: digits.length / 2 }, (_, index) =>
    Number.parseInt(digits.slice(index * 2, index * 2 + 2), 36),
  );

let tables: { readonly regular: Uint16Array; readonly bold: Uint16Array } | undefined;

const measurers = new Map<string, TextMeasurer>();

const sizeOf = (size: number, style: StyleBits) =>
  style & (StyleBits.subscript | StyleBits.superscript) ? size / shiftScale : size;

/** Measures by tables: the same widths everywhere, also without a page. */
export const fallbackMeasurer: TextMeasurer = {
  width(text, size, style) {
    tables ??= { regular: readWidths(regularWidths), bold: readWidths(boldWidths) };
    const table = style & StyleBits.bold ? tables.bold : tables.regular;
    const monospace = (style & StyleBits.monospace) !== 0;
    let sum = 0;
    for (let index = 0; index < text.length; index++) {
      const code = text.charCodeAt(index);
      if (code >= 32 && code <= 126) sum += monospace ? monospaceWidth : (table[code - 32] ?? 0);
      else if (code < 32 || isZeroWidth(code)) continue;
      else if (isWide(code)) sum += monospace ? 2 * monospaceWidth : 1000;
      else sum += monospace ? monospaceWidth : otherWidth;
    }
    return (sum * sizeOf(size, style)) / 1000;
  },
};

/** Joins with what stands before it; a low surrogate is the second half of a character counted already. */
const isZeroWidth = (code: number) =>
  code === 0xad ||
  (code >= 0x300 && code <= 0x36f) ||
  (code >= 0x200b && code <= 0x200f) ||
  (code >= 0xdc00 && code <= 0xdfff) ||
  (code >= 0xfe00 && code <= 0xfe0f) ||
  code === 0xfeff;

const isWide = (code: number) =>
  (code >= 0x1100 && code <= 0x115f) ||
  (code >= 0x2e80 && code <= 0xa4cf) ||
  (code >= 0xac00 && code <= 0xd7a3) ||
  (code >= 0xd800 && code <= 0xdbff) ||
  (code >= 0xf900 && code <= 0xfaff) ||
  (code >= 0xfe30 && code <= 0xfe4f) ||
  (code >= 0xff00 && code <= 0xff60) ||
  (code >= 0xffe0 && code <= 0xffe6);

/** Measures with the fonts that the page draws with; nothing where there is no canvas. */
function canvasMeasurer(fontFamily: string, monoFamily = 'monospace'): TextMeasurer | undefined {
  const context = canvasContext();
  if (!context) return undefined;

  const widths = new Map<string, Map<string, number>>();
  let currentFont = '';
  let faceCount = -1;
  return {
    width(text, size, style) {
      const fonts = pageFonts();
      if (fonts && fonts.size !== faceCount) {
        faceCount = fonts.size;
        widths.clear();
      }
      const family = style & StyleBits.monospace ? monoFamily : fontFamily;
      const font = `${style & StyleBits.italic ? 'italic ' : ''}${style & StyleBits.bold ? 'bold ' : ''}${sizeOf(size, style)}px ${family}`;
      let known = widths.get(font);
      const remembered = known?.get(text);
      if (remembered !== undefined) return remembered;

      if (font !== currentFont) {
        context.font = font;
        currentFont = font;
      }
      const { width } = context.measureText(text);
      // The width of a stand-in font must not outlive the loading of the real one.
      if (isLoaded(fonts, font, text)) {
        if (!known) widths.set(font, (known = new Map()));
        if (known.size >= rememberedTexts) known.clear();
        known.set(text, width);
      }
      return width;
    },
  };
}

function canvasContext() {
  try {
    if (typeof OffscreenCanvas !== 'undefined') return new OffscreenCanvas(1, 1).getContext('2d');
    return document.createElement('canvas').getContext('2d');
  } catch {
    return null;
  }
}

const pageFonts = (): FontFaceSet | undefined =>
  typeof document === 'undefined' ? undefined : document.fonts;

function isLoaded(fonts: FontFaceSet | undefined, font: string, text: string): boolean {
  try {
    return fonts?.check(font, text) ?? true;
  } catch {
    return true;
  }
}

/** The shared measurer of a pair of fonts. */
function getTextMeasurer(fontFamily = 'sans-serif', monoFamily = 'monospace'): TextMeasurer {
  const key = `${fontFamily}\n${monoFamily}`;
  let measurer = measurers.get(key);
  if (!measurer) {
    measurer = canvasMeasurer(fontFamily, monoFamily) ?? fallbackMeasurer;
    measurers.set(key, measurer);
  }
  return measurer;
}

/** What a diagram type measures its texts with. */
export const measurerOf = (options: RenderOptions): TextMeasurer =>
  options.measurer ?? getTextMeasurer(options.fontFamily, options.fontFamilyMono);

/** For when the page's fonts changed: widths measured before are wrong. */
export const forgetTextWidths = (): void => measurers.clear();
