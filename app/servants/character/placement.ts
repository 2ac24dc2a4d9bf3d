import { fieldsOf, jsonIn, numberOr } from '~/base/fields';
import { clamp } from '~/base/numbers';

/** How much of a figure is shown. */
export type Framing = 'full' | 'bust';

export interface Point {
  readonly x: number;
  readonly y: number;
}

export interface Size {
  readonly width: number;
  readonly height: number;
}

/** The figure's own size on the screen, in CSS pixels. */
const boxes: Readonly<Record<Framing, Size>> = {
  full: { width: 240, height: Math.round((240 * 1.12) / 0.62) },
  bust: { width: 300, height: 300 },
};

export const figureBox = (framing: Framing): Size => boxes[framing];

/** How far arms and hair may reach beyond the box. */
export interface Margins {
  readonly side: number;
  readonly top: number;
}

export const figureMargins = (framing: Framing): Margins => ({
  side: Math.round(boxes[framing].height * 0.5),
  top: Math.round(boxes[framing].height * 0.3),
});

/** A figure's place: its bottom centre as fractions of the room that it stands in. */
type Spot = Point;

export function readSpot(saved: string | null): Spot | null {
  const fields = fieldsOf(jsonIn(saved));
  const [x, y] = [numberOr(fields.x, null), numberOr(fields.y, null)];
  return x === null || y === null ? null : { x, y };
}

/**
 * Where the bottom centre stands. Figures without a spot stand side by side from the right, in their order, each
 * with so much `width` to itself.
 */
export function anchorOf(
  spot: Spot | null,
  order: number,
  room: Size,
  framing: Framing,
  width = boxes[framing].width,
): Point {
  const wanted = spot
    ? { x: spot.x * room.width, y: spot.y * room.height }
    : { x: room.width - 20 - width / 2 - order * (width + 12), y: room.height - 20 };
  return clampAnchor(wanted, room, framing);
}

/** The nearest place where enough of the figure can be seen to get hold of it. */
export function clampAnchor({ x, y }: Point, room: Size, framing: Framing): Point {
  const { width, height } = boxes[framing];
  return {
    x: clamp(x, width * 0.25, room.width - width * 0.25),
    y: clamp(y, height * 0.35, room.height),
  };
}

export const spotOf = ({ x, y }: Point, room: Size): Spot => ({
  x: x / room.width,
  y: y / room.height,
});

/** The upper left corner of the figure's box. */
export function cornerOf({ x, y }: Point, framing: Framing): Point {
  const { width, height } = boxes[framing];
  return { x: Math.round(x - width / 2), y: Math.round(y - height) };
}
