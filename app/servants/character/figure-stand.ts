import type { ViewRecord } from '~/base/desktop-door';

import { openRoom, type FigureRoom } from './figure-room';
import { framingKey, readOwn, saveOwn, spotKey } from './own-keys';
import {
  anchorOf,
  clampAnchor,
  figureBox,
  figureMargins,
  readSpot,
  spotOf,
  type Framing,
  type Point,
} from './placement';
import { onZoom } from './window-size';

export interface FigureStand {
  readonly room: FigureRoom;
  framing(): Framing;
  setFraming(framing: Framing): void;
  /** The figure's bottom centre, in the room. */
  anchor(): Point;
  /** Moves the figure; the end of a drag is remembered. */
  move(to: Point, isEnd: boolean): void;
  /** Puts a figure that nobody has moved yet beside the others. */
  standBeside(windows: readonly ViewRecord[]): void;
}

/** Keeps a servant's figure where the user has put it. */
export function standFigure(
  servantId: string,
  root: HTMLElement,
  figure: HTMLElement,
): FigureStand {
  let framing: Framing = readOwn(framingKey, servantId) === 'bust' ? 'bust' : 'full';
  let spot = readSpot(readOwn(spotKey, servantId));
  let order = 0;
  let hasOrder = false;

  const anchor = () => anchorOf(spot, order, room.size(), framing, room.widthOf(framing));
  const move = (to: Point, isEnd: boolean) => {
    const size = room.size();
    spot = spotOf(clampAnchor(to, size, framing), size);
    if (isEnd) saveOwn(spotKey, servantId, JSON.stringify(spot));
    room.put(anchor(), framing);
  };
  const place = () => {
    const { width, height } = figureBox(framing);
    const { side, top } = figureMargins(framing);
    root.classList.toggle('is-bust', framing === 'bust');
    for (const [name, size] of Object.entries({ width, body: height, side, top })) {
      root.style.setProperty(`--vk-mascot-${name}`, `${size}px`);
    }
    room.put(anchor(), framing);
  };
  const room = openRoom(figure, (by) => {
    const { x, y } = anchor();
    move({ x: x + by.x, y: y + by.y }, true);
  });
  root.classList.toggle('is-see-through', room.isSeeThrough);
  if (room.isSeeThrough) window.addEventListener('resize', place);
  else onZoom(place);
  place();

  return {
    room,
    anchor,
    move,
    framing: () => framing,
    setFraming(next) {
      framing = next;
      saveOwn(framingKey, servantId, next);
      place();
    },
    standBeside(windows) {
      if (hasOrder || spot) return;
      const standing = windows.filter(({ kind }) => kind === 'mascot');
      const index = standing.findIndex((view) => view.servantId === servantId);
      // A window that isn't ready yet comes behind those that are.
      order = index < 0 ? standing.length : index;
      hasOrder = index >= 0;
      place();
    },
  };
}
