import { clamp } from '~/base/numbers';

import type { NodeRecord } from '../song/song-records';

export interface Point {
  readonly x: number;
  readonly y: number;
}

/** Where things lie on the board, in CSS pixels from its top left corner. */
export interface BoardPlaces {
  readonly width: number;
  readonly height: number;
  /** Where nodes stand. */
  readonly field: Point & { readonly w: number; readonly h: number };
  /** How far the nodes are moved aside, so that the selected one doesn't lie under its panel. */
  readonly pan: number;
  /** Nodes shrink when they are many or the board is small: 1 down to 0.62. */
  readonly size: number;
  readonly radius: number;
  /** Names have room beside the badges. */
  readonly isRoomy: boolean;
}

/** A node's radius at full size. */
const fullRadius = 24;
/** The room that a node wants, in square pixels, and how wide the field is for nodes of full size. */
const ownRoom = 13_000;
const fullWidth = 420;
const left = 34;
const top = 46;

export function resize(width: number, height: number, nodeCount: number): BoardPlaces {
  const w = Math.max(60, width - left - (width < 640 ? 16 : 24));
  const h = Math.max(60, height - 2 * top);
  const room = (w * h) / Math.max(1, nodeCount);
  const size = clamp(Math.min(Math.sqrt(room / ownRoom), w / fullWidth), 0.62, 1);
  return {
    width,
    height,
    field: { x: left, y: top, w, h },
    pan: 0,
    size,
    radius: fullRadius * size,
    isRoomy: room > ownRoom,
  };
}

export const nodeX = ({ field, pan }: BoardPlaces, { x }: Pick<NodeRecord, 'x'>): number =>
  field.x + pan + x * field.w;

export const nodeY = ({ field }: BoardPlaces, { y }: Pick<NodeRecord, 'y'>): number =>
  field.y + y * field.h;

/** The lowest and the highest note that the board has a line for. */
export const lowestRow = 42;
export const highestRow = 78;

/** The line of a note, on whole pixels. */
export const noteRow = ({ field }: BoardPlaces, midi: number): number =>
  Math.round(field.y + (0.5 - (midi - 60) / 36) * field.h) + 0.5;

/** Where a node stands that is put down at the point: never quite at the edge. */
export const boardPosition = ({ field, pan }: BoardPlaces, { x, y }: Point): Point =>
  keptInside({ x: (x - field.x - pan) / field.w, y: (y - field.y) / field.h });

export const keptInside = ({ x, y }: Point): Point => ({
  x: clamp(x, 0.02, 0.98),
  y: clamp(y, 0.04, 0.96),
});

export const isInField = ({ field, pan, height }: BoardPlaces, { x, y }: Point): boolean =>
  y >= field.y - 10 && y <= height - 14 && x <= field.x + pan + field.w + 10;

/** As wide as the style sheet makes it. */
const panelWidth = 300;

/** Where the panel of a selected node begins; null where it leaves no board beside it. */
export const panelPlace = ({ width }: BoardPlaces): number | null =>
  width > panelWidth + 160 ? width - panelWidth : null;

/** The `pan` that brings a node out from under its panel. */
export function panBeside({ field }: BoardPlaces, { x }: NodeRecord, panelAt: number): number {
  const last = panelAt - 34 - 50;
  return Math.min(0, last - (field.x + x * field.w));
}
