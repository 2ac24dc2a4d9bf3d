import type { LinkRecord, NodeRecord } from '../song/song-records';
import { isPart } from '../tables/device-names';
import type { BoardPlaces, Point } from './board-places';
import type { Pens } from './theme-colours';

/** What every layer of the board draws on, and with. */
export interface BoardSheet {
  readonly c: CanvasRenderingContext2D;
  readonly places: BoardPlaces;
  readonly pens: Pens;
}

/** For what moves. It tells what it draws over, so that the next frame has to wipe no more than that. */
export interface MovingSheet extends BoardSheet {
  /** Everything up to `reach` from the point, to all sides. */
  readonly touch: (at: Point, reach: number) => void;
}

/** What the person has in hand or points at, as far as it shows in what stands still. */
export interface BoardChoice {
  readonly selected: number | null;
  /** The node under the pointer. */
  readonly hover: number | null;
  /** The wire under the pointer. */
  readonly wire: LinkRecord | null;
  /** The node from which a link is drawn. */
  readonly linkFrom: number | null;
  /** Where the panel of the selected node begins, while it lies over the board. */
  readonly panelAt: number | null;
}

/** The node says all that it knows. */
export const isTold = ({ selected, hover }: BoardChoice, { id }: NodeRecord): boolean =>
  id === selected || id === hover;

/** The lines of a song's band and devices stand in boxes, single loops in circles. */
export const isBox = (node: NodeRecord): boolean =>
  node.sing === 'bass' || node.sing === 'pad' || node.sing === 'drums' || isPart(node);

export function traceBody(
  c: CanvasRenderingContext2D,
  { x, y, radius, box }: { x: number; y: number; radius: number; box: boolean },
): void {
  c.beginPath();
  if (box) c.roundRect(x - radius + 1, y - radius + 1, 2 * radius - 2, 2 * radius - 2, 9);
  else c.arc(x, y, radius, 0, 2 * Math.PI);
}
