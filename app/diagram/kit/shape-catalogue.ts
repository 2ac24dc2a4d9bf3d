import type { Side } from '../layout/records';
import { boxShapes } from './box-shapes';
import { markShapes } from './mark-shapes';
import { roundShapes } from './round-shapes';
import type { ShapeEntry, ShapeSize } from './shape-types';
import { sheetShapes } from './sheet-shapes';
import { slantedShapes } from './slanted-shapes';

export { shapePadX, shapePadY } from './shape-geometry';

const catalogue: ReadonlyMap<string, ShapeEntry> = new Map(
  [boxShapes, slantedShapes, roundShapes, sheetShapes, markShapes].flatMap(Object.entries<ShapeEntry>),
);

/** The key of a shape in the catalogue; see `canonicalShape` for the words of the languages. */
export const shapeKeys: readonly string[] = Array.from(catalogue.keys());

const rect = catalogue.get('rect');
