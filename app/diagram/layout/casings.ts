import { svgNum } from '../engine/svg-text';

/** A halo reaches half of this to each side of its line. */
const haloWidth = 4;
const thickLine = '2.5';
const background = 'var(--_bg)';

/** The halo of a path and its markers, which are drawn in the ground's colour already. */
export function casingFor(d: string, markers: string, edgeStyle = '', thick = false): string {
  const stroke = declared(edgeStyle, 'stroke');
  if (stroke === 'none' || stroke === 'transparent') return '';

  const width = thick ? thickLine : declared(edgeStyle, 'stroke-width');
  const pixels = /^([\d.]+)(?:px)?$/.exec(width ?? '')?.[1];
  let attrs = '';
  let style = '';
  if (pixels !== undefined) {
    if (Number(pixels) !== 1) attrs = ` stroke-width="${svgNum(Number(pixels) + haloWidth)}"`;
  } else if (width !== undefined) {
    style = `stroke-width:calc(${width} + ${haloWidth}px);`;
  }
  for (const name of ['opacity', 'stroke-opacity']) {
    const value = declared(edgeStyle, name);
    if (value !== undefined) style += `${name}:${value};`;
  }
  if (style) attrs += ` style="${style}"`;

  const body = `<path d="${d}"/>${markers.replaceAll(' class="dravik-marker"', '')}`;
  return attrs ? `<g${attrs}>${body}</g>` : body;
}

/** All casings of a drawing; they stand right before its edges, so that no halo cuts another edge. */
export const wrapCasings = (casings: string): string =>
  casings &&
  `<g class="dravik-casings" fill="none" stroke="${background}" stroke-width="${1 + haloWidth}"` +
    ` stroke-linecap="round" stroke-linejoin="round" pointer-events="none">${casings}</g>`;

/** A declaration of a `style` attribute made by `compileStyles`. */
const declared = (style: string, name: string) =>
  new RegExp(`[";]${name}:([^;"]*);`).exec(style)?.[1]?.trim();
