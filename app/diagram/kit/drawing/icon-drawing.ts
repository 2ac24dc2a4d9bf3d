import { escapeSourceText } from '../../engine/svg-text';
import type { IconHook } from '../../engine/type-module';
import { boxAttrs } from './box-drawing';

/** An icon of the host's in a square; an empty one where the host has none of that name. */
export const iconSvg = (
  name: string,
  x: number,
  y: number,
  size: number,
  icons?: IconHook,
  attrs = '',
): string =>
  `<svg class="dravik-icon" data-icon="${escapeSourceText(name)}"${boxAttrs(x, y, size, size)}` +
  ` viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="2" stroke-linecap="round"` +
  ` stroke-linejoin="round"${attrs}>${icons?.(name) ?? ''}</svg>`;
