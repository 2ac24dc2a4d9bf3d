import type { Side } from '../../layout/sides';

export interface ShapeSize {
  readonly w: number;
  readonly h: number;
  /** How far the middle of the label lies below the middle of the shape. */
  readonly dy: number;
}

/** A shape that nodes can have. It is drawn around (0, 0). */
export interface ShapeEntry {
  /** Its size around a label. */
  readonly size: (labelW: number, labelH: number) => ShapeSize;
  /** `fillAttrs` go on its body, `lineAttrs` on strokes without a fill. */
  readonly draw: (w: number, h: number, fillAttrs: string, lineAttrs: string) => string;
  /** The length over which edges may meet its left and right sides, when `vertical`, or its top and bottom. */
  readonly span?: (w: number, h: number, vertical: boolean) => number;
  /** How far the outline lies inside the box, at `offset` from the middle of a side. */
  readonly inset?: (w: number, h: number, side: Side, offset: number) => number;
  /** It has no body that its label would stand on. */
  readonly bare?: boolean;
  /** A fixed marker without a label. */
  readonly noLabel?: boolean;
}

export type ShapeFamily = Readonly<Record<string, ShapeEntry>>;
