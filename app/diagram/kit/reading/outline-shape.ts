/** The shapes that the brackets of an outline's nodes choose. */
export const OutlineShape = {
  DEFAULT: 0,
  ROUNDED_RECT: 1,
  RECT: 2,
  CIRCLE: 3,
  CLOUD: 4,
  BANG: 5,
  HEXAGON: 6,
} as const;
export type OutlineShape = (typeof OutlineShape)[keyof typeof OutlineShape];

const shapesByOpening: ReadonlyMap<string, OutlineShape> = new Map([
  ['[', OutlineShape.RECT],
  ['(', OutlineShape.CLOUD],
  ['((', OutlineShape.CIRCLE],
  [')', OutlineShape.CLOUD],
  ['))', OutlineShape.BANG],
  ['{{', OutlineShape.HEXAGON],
]);

export const outlineShape = (open: string, close: string): OutlineShape =>
  open === '(' && close === ')'
    ? OutlineShape.ROUNDED_RECT
    : (shapesByOpening.get(open) ?? OutlineShape.DEFAULT);
