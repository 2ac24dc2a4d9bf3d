import type { LabelLayout } from '../../kit/drawing/label-types';
import type { Point } from '../../layout/route-points';
import type { GridCell } from './cells';
import type { GridGap, Siblings } from './grid';
import type { BlockEdge } from './model';

/** A straight piece of an edge. */
export type Piece = readonly [start: Point, end: Point];

/** An edge in its place. */
export interface EdgeRoute {
  readonly edge: BlockEdge;
  readonly from: GridCell;
  readonly to: GridCell;
  readonly siblings: Siblings | undefined;
  readonly label: LabelLayout;
  /** All edges between the same two blocks, this one included. */
  readonly pair: readonly EdgeRoute[];
  /** Its place among them. */
  readonly place: number;
  /** Empty for an edge from a block to itself. */
  points: readonly Point[];
  /** The gaps of the grid through which it passes by others, and the room that it needs there. */
  lanes: readonly (GridGap & { readonly room: number })[];
  /** How much it needs on both sides beyond that, for edges between other blocks that pass there, too. */
  spread: number;
  /** Where its label may stand. */
  piece: Piece;
  /** The middle of the label. */
  x: number;
  y: number;
}
