import { paletteStyle } from '../../engine/palette';
import { escapeSourceText, escapeXml } from '../../engine/svg-text';
import type { RenderOptions } from '../../engine/type-module';
import type { DocumentTexts } from '../reading/document-texts';

const themeColours =
  '--_bg:var(--dravik-bg,#fff);--_fg:var(--dravik-fg,#1f1f1f);--_m:var(--dravik-muted,#6e6e6e);' +
  '--_l:var(--dravik-line,#1f1f1f);--_s:var(--dravik-surface,#f3f3f3);--_a:var(--dravik-surface-alt,#e6e6e6);' +
  '--_b:var(--dravik-border,#8a8a8a);--_c:var(--dravik-accent,#5b7bd5);color:var(--_fg)';

/** Defined only in drawings that use them. */
const rareVariables = new Map([
  ['--_r', 'var(--dravik-radius,4px)'],
  ['--_tw', 'var(--dravik-title-weight,bold)'],
  ['--_hw', 'var(--dravik-heading-weight,bold)'],
  ['--_w', 'var(--dravik-bold-weight,bold)'],
]);

const quotedFamily = `"[^"'\\\\\\n<>{}();:@]*"|'[^"'\\\\\\n<>{}();:@]*'`;
const family = `(?:${quotedFamily}|[\\p{L}\\p{N}_\\-][\\p{L}\\p{N}_ .\\-]*)`;
const familyList = new RegExp(`^\\s*${family}\\s*(?:,\\s*${family}\\s*)*$`, 'u');

/** The finished drawing around its inside: root, theme, fonts and what screen readers are told. */
export function wrapSvgDocument(
  type: string,
  width: number,
  height: number,
  fontSize: number,
  options: RenderOptions,
  model: Pick<DocumentTexts, 'accTitle' | 'accDescr'>,
  body: string,
): string {
  const idPrefix = escapeXml(options.idPrefix ?? 'dravik');
  let texts = '';
  let references = '';
  if (model.accTitle) {
    texts += `<title id="${idPrefix}-title">${escapeSourceText(model.accTitle)}</title>`;
    references += ` aria-labelledby="${idPrefix}-title"`;
  }
  if (model.accDescr) {
    texts += `<desc id="${idPrefix}-desc">${escapeSourceText(model.accDescr)}</desc>`;
    references += ` aria-describedby="${idPrefix}-desc"`;
  }
  const fit = options.responsive === false ? '' : 'max-width:100%;height:auto;';
  const style =
    fit + themeColours + usedVariables(body) + fonts(fontSize, options) + paletteStyle();
  return (
    `<svg xmlns="http://www.w3.org/2000/svg" class="dravik dravik-${type}" viewBox="0 0 ${width} ${height}"` +
    ` width="${width}" height="${height}" style="${style}" fill="var(--_fg)" role="graphics-document document"` +
    ` aria-roledescription="${type}"${references}>${texts}${body}</svg>`
  );
}

const usedVariables = (body: string) =>
  Array.from(rareVariables, ([name, value]) =>
    body.includes(`var(${name})`) ? `;${name}:${value}` : '',
  ).join('');

function fonts(fontSize: number, { fontFamily, fontFamilyMono }: RenderOptions): string {
  return escapeXml(
    `;--_fm:var(--dravik-font-mono,${familyOr('monospace', fontFamilyMono)});font:${fontSize}px sans-serif` +
      ';letter-spacing:normal;word-spacing:normal;text-transform:none;direction:ltr' +
      `;font-family:var(--dravik-font,${familyOr('sans-serif', fontFamily)})`,
  );
}

const familyOr = (generic: string, families = '') =>
  familyList.test(families) ? families : generic;
