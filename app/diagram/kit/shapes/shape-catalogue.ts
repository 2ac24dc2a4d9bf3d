import type { Side } from '../../layout/sides';
import { boxShapes, rectShape } from './box-shapes';
import { markShapes } from './mark-shapes';
import { roundShapes } from './round-shapes';
import type { ShapeSize } from './shape-types';
import { sheetShapes } from './sheet-shapes';
import { slantedShapes } from './slanted-shapes';

/** All shapes by their keys. `canonicalShape` leads from the words of the languages to a key. */
export const shapeCatalogue = new Map(
  Object.entries({
    ...boxShapes,
    ...slantedShapes,
    ...roundShapes,
    ...sheetShapes,
    ...markShapes,
  }),
);

const entryOf = (key: string) => shapeCatalogue.get(key) ?? rectShape;

export const shapeSize = (key: string, labelW: number, labelH: number): ShapeSize =>
  entryOf(key).size(labelW, labelH);

/** The shape around (0, 0). `fillAttrs` go on its body, `lineAttrs` on strokes without a fill. */
export const drawShape = (
  key: string,
  w: number,
  h: number,
  fillAttrs: string,
  lineAttrs: string,
): string => entryOf(key).draw(w, h, fillAttrs, lineAttrs);

/**
 * The length over which the ends of edges may spread: of the left and right sides when `vertical`, else of the top and
 * bottom. 0 lets them meet in the middle.
 */
export const shapeSpan = (key: string, w: number, h: number, vertical: boolean): number =>
  Math.max(0, shapeCatalogue.get(key)?.span?.(w, h, vertical) ?? 0);

/** How far the outline lies inside the box, at `offset` from the middle of a side. */
export const shapeInset = (key: string, w: number, h: number, side: Side, offset = 0): number =>
  shapeCatalogue.get(key)?.inset?.(w, h, side, offset) ?? 0;

export const shapeHasLabel = (key: string): boolean => !shapeCatalogue.get(key)?.noLabel;

/** Whether the label stands on a fill. */
export const shapeHasBody = (key: string): boolean => !shapeCatalogue.get(key)?.bare;
