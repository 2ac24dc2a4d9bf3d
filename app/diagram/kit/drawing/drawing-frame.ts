import { drawTitle } from './diagram-titles';
import type { LabelLayout } from './label-types';

/** A drawing under its title. */
export interface DrawingFrame {
  readonly width: number;
  readonly height: number;
  /** How far the content moves to stand in its place. */
  readonly dx: number;
  readonly dy: number;
  /** The title as SVG; empty when there is none. */
  readonly title: string;
}

/** Rounds up to whole pixels; what is left of reckoning with fractions makes none. */
export const wholePixels = (length: number): number => Math.ceil(length - 1e-6);

/** Puts content of that size under a title, `gap` below it and in the middle of the wider of the two. */
export function frameDrawing(
  title: LabelLayout,
  gap: number,
  padding: number,
  contentWidth: number,
  contentHeight: number,
): DrawingFrame {
  const titleBlock = title.height === 0 ? 0 : title.height + gap;
  const fullWidth = Math.max(contentWidth, title.width);
  const width = wholePixels(fullWidth + 2 * padding);
  return {
    width,
    height: wholePixels(contentHeight + titleBlock + 2 * padding),
    dx: padding + (fullWidth - contentWidth) / 2,
    dy: padding + titleBlock,
    title: drawTitle(title, width / 2, padding + title.height / 2),
  };
}

/** A group of the drawing's parts of one kind; nothing when there are none. */
export const layer = (className: string, content: string, attrs = ''): string =>
  content && `<g class="${className}"${attrs}>${content}</g>`;
