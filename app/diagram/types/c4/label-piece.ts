import type { Point } from '../../layout/route-points';

/** At which width the labels of lines wrap: narrow where the line leaves little room beside it. */
export const wideLabel = 160;
export const narrowLabel = 88;
export const loopLabel = 64;

/** The normal of a label that stands on its line. */
export const onLine: Point = { x: 0, y: 0 };

/** The piece of a line along which its label may stand. */
export interface LabelPiece {
  readonly from: Point;
  readonly to: Point;
  /** The side of the line on which the label belongs. */
  readonly normal: Point;
  /** How far it may move to that side; 0 for as far as it needs. */
  readonly lean: number;
  readonly room: number;
}

/** A line of pieces along the axes. */
export interface FoundRoute {
  readonly points: readonly Point[];
  readonly label: LabelPiece;
}
