import type { Drawing } from '~/ui/icon-drawings';

import { usualWeight, type LinkRecord, type SongState } from '../song/song-records';
import { deviceLinkTypes, labLinkTypes, type LinkType } from '../tables/effect-names';
import { linkColours } from '../tables/kind-colours';
import type { KindColour } from '../tables/kind-colours';
import { nodeX, nodeY, type Point } from './board-places';
import type { BoardSheet, MovingSheet } from './board-sheet';
import { drawDial, feedColour } from './draw-devices';
import { drawSign } from './instrument-badges';
import { pointOfWire, signReach, wireAngle, wireRoute } from './wire-routes';

const jump = 'M4 12a8 8 0 1 0 16 0a8 8 0 1 0-16 0zM7.5 12c1.1-3.5 2.6-3.5 4.5 0s3.4 3.5 4.5 0';

/** What a link does, pointing to the right. */
const linkSigns: Readonly<Record<LinkType, Drawing>> = {
  sync: { line: 'M7 13.5 16.5 7.5', dots: 'M6 14h.01M18 14h.01', width: 4 },
  pos: { line: 'M7.5 6v12L18 12z' },
  jump: { line: jump },
  harm: {
    line: 'M4.5 13.5a3.6 3 0 1 0 7.2 0a3.6 3 0 1 0-7.2 0zM12.3 10.5a3.6 3 0 1 0 7.2 0a3.6 3 0 1 0-7.2 0z',
  },
  answer: { line: 'M6.5 6.5 12 12l-5.5 5.5M12.5 6.5 18 12l-5.5 5.5' },
  duck: { line: 'M6.5 5.5v13M10 6.5l8 5.5-8 5.5' },
  open: { line: 'M18 18.5H8.5v-13h6' },
  feed: { line: jump },
  mod: { line: 'M3.5 12c1.9-7 3.8-7 5.7 0s3.7 7 5.6 0 3.8-7 5.7 0' },
};
const signSize = 14;

interface WireLook {
  /** One of its nodes is selected: the wire speaks in the colour of its kind. */
  readonly isChosen: boolean;
  /** The pointer is on it. */
  readonly isTold: boolean;
  /** The lab's links are on: without them some wires do nothing, and the others act always. */
  readonly withLab: boolean;
}

/** A wire has the colour of its kind, and one into a device the device's. */
const wireColour = (song: SongState, link: LinkRecord): KindColour =>
  link.type === 'feed' ? feedColour(song, link) : linkColours[link.type];

const isIdle = ({ type }: LinkRecord, { withLab }: WireLook): boolean =>
  !withLab && labLinkTypes.some((labType) => labType === type);

export function drawWire(
  sheet: BoardSheet,
  song: SongState,
  link: LinkRecord,
  look: WireLook,
): void {
  const { c, places, pens } = sheet;
  const { isChosen } = look;
  const route = wireRoute(places, song, link);
  if (!route) return;
  const [start, bend, lastBend, end] = route.points;
  const colour = pens.colour(isChosen ? wireColour(song, link) : 'edge');
  const isFeed = link.type === 'feed';
  c.globalAlpha = isIdle(link, look) ? 0.3 : 1;
  c.strokeStyle = colour;
  c.fillStyle = colour;
  c.lineCap = 'round';
  c.lineWidth = (isChosen ? 1.5 : 1.1) + (isFeed ? 0.7 : 0);
  c.beginPath();
  c.moveTo(start.x, start.y);
  c.bezierCurveTo(bend.x, bend.y, lastBend.x, lastBend.y, end.x, end.y);
  c.stroke();
  c.beginPath();
  c.arc(start.x, start.y, 2.2, 0, 2 * Math.PI);
  c.fill();
  if (isFeed) drawPlug(c, end);
  else drawArrow(c, end, Math.atan2(end.y - lastBend.y, end.x - lastBend.x));

  const { mid } = route;
  c.fillStyle = pens.colour('bg');
  c.beginPath();
  c.arc(mid.x, mid.y, isFeed ? 7 : signReach, 0, 2 * Math.PI);
  c.fill();
  c.globalAlpha = 1;
}

/** The sign in the middle of a wire, where it is pressed. It lies on top of nodes. */
export function drawWireSign(
  { c, places, pens }: BoardSheet,
  song: SongState,
  link: LinkRecord,
  look: WireLook,
): void {
  const { isChosen, isTold, withLab } = look;
  const route = wireRoute(places, song, link);
  if (!route) return;
  const { mid } = route;
  const colour = pens.colour(isChosen ? wireColour(song, link) : 'edge');
  c.globalAlpha = isIdle(link, look) ? 0.3 : 1;
  c.strokeStyle = colour;
  if (link.type === 'feed') drawDial(c, mid, link.w ?? usualWeight);
  else {
    const signColour = isChosen ? colour : pens.colour('ink-3');
    const angle = wireAngle(route);
    drawSign(c, linkSigns[link.type], { at: mid, size: signSize, colour: signColour, angle });
  }
  const amount = isChosen || isTold ? wireAmount(link, withLab) : '';
  if (amount) {
    c.font = `400 10.5px ${pens.font}`;
    c.textAlign = 'left';
    c.fillStyle = pens.colour('ink-2');
    c.fillText(amount, mid.x + 12, mid.y + 4);
  }
  c.globalAlpha = 1;
}

/** How much a wire to or from a device does; of others how often they act, unless it is always. */
function wireAmount({ type, w = usualWeight, p = 1 }: LinkRecord, withLab: boolean): string {
  if (deviceLinkTypes.some((device) => device === type)) return String(Math.round(100 * w));
  return withLab && p < 1 ? `${Math.round(100 * p)}%` : '';
}

function drawPlug(c: CanvasRenderingContext2D, { x, y }: Point): void {
  c.beginPath();
  c.roundRect(x - 3, y - 3, 6, 6, 1.5);
  c.fill();
}

function drawArrow(c: CanvasRenderingContext2D, { x, y }: Point, angle: number): void {
  c.save();
  c.translate(x, y);
  c.rotate(angle);
  c.beginPath();
  c.moveTo(5, 0);
  c.lineTo(-2, -3.5);
  c.lineTo(-2, 3.5);
  c.fill();
  c.restore();
}

/** How long a link's spark is on its way, in seconds. */
export const sparkTime = 0.9;

/** A spark runs along the wire into the sign, which lights up, and out again. */
export function drawSpark(
  { c, places, pens, touch }: MovingSheet,
  song: SongState,
  link: LinkRecord,
  share: number,
): void {
  const route = wireRoute(places, song, link);
  if (!route) return;
  const { mid, points } = route;
  const colour = pens.colour(wireColour(song, link));
  const head = share * 1.15;
  const nearSign = 1.3 - Math.abs(head - 0.5) * 4;
  if (nearSign > 0 && link.type !== 'feed') {
    c.globalAlpha = Math.min(1, nearSign);
    const angle = wireAngle(route);
    drawSign(c, linkSigns[link.type], { at: mid, size: signSize, colour, angle });
    touch(mid, signSize);
  }
  c.fillStyle = colour;
  const [start, , , end] = points;
  const gap = 3 / Math.max(1, Math.hypot(end.x - start.x, end.y - start.y));
  for (let bead = 0; bead < 6; bead += 1) {
    const at = head - bead * gap;
    if (at < 0 || at > 1) continue;
    const { x, y } = pointOfWire(route, at);
    if (Math.hypot(x - mid.x, y - mid.y) < 9) continue;
    c.globalAlpha = (1 - bead / 6) * Math.min(1, 4 * (1 - share));
    c.beginPath();
    c.arc(x, y, 2.1 - bead * 0.22, 0, 2 * Math.PI);
    c.fill();
    touch({ x, y }, 4);
  }
  c.globalAlpha = 1;
}

/** From the node whose link is in hand to the pointer. */
export function drawTether(
  { c, places, pens, touch }: MovingSheet,
  { nodes }: SongState,
  linkFrom: number,
  { x, y }: Point,
): void {
  const node = nodes.find(({ id }) => id === linkFrom);
  if (!node) return;
  const from = { x: nodeX(places, node), y: nodeY(places, node) };
  const far = Math.hypot(x - from.x, y - from.y) || 1;
  const edge = (places.radius + 6) / far;
  if (edge >= 1) return;
  c.strokeStyle = pens.colour('ember');
  c.lineWidth = 1.5;
  c.lineCap = 'round';
  c.setLineDash([1, 5]);
  c.beginPath();
  c.moveTo(from.x + (x - from.x) * edge, from.y + (y - from.y) * edge);
  c.lineTo(x, y);
  c.stroke();
  c.setLineDash([]);
  touch(from, far + 2);
}
