import { linkKey, type Band } from '../playing/band';
import { byId, type LinkRecord, type NodeRecord, type SongState } from '../song/song-records';
import { isDevice, partColours } from '../tables/device-names';
import type { KindColour } from '../tables/kind-colours';
import { nodeX, nodeY, type Point } from './board-places';
import type { BoardSheet, MovingSheet } from './board-sheet';

/** Three plugs at each side of a device: wires go in and out. */
export function drawPlugs({ c, places, pens }: BoardSheet, { x, y }: Point): void {
  const { radius, size } = places;
  c.strokeStyle = pens.colour('edge');
  c.lineWidth = 1.25;
  c.lineCap = 'round';
  c.beginPath();
  for (const plug of [-10 * size, 0, 10 * size]) {
    for (const side of [-1, 1]) {
      c.moveTo(x + side * (radius + 0.5), y + plug);
      c.lineTo(x + side * (radius + 3.5), y + plug);
    }
  }
  c.stroke();
}

/** Below the steps of a part, from its middle at full size. */
const track = { x: -14, y: 17, width: 28, height: 1.5 };

export function drawTrack({ c, pens }: BoardSheet): void {
  c.fillStyle = pens.colour('line-2');
  c.fillRect(track.x, track.y, track.width, track.height);
}

/** What a modulator gives now, from 0 to 1, or a device whose gate is open: 1. */
export function drawPartValue(
  { c, places, pens, touch }: MovingSheet,
  node: NodeRecord,
  { value, colour }: { readonly value: number; readonly colour: KindColour },
): void {
  const at = { x: Math.round(nodeX(places, node)), y: Math.round(nodeY(places, node)) };
  const { size, radius } = places;
  c.fillStyle = pens.colour(colour);
  c.fillRect(
    at.x + track.x * size,
    at.y + track.y * size,
    track.width * size * value,
    track.height * size,
  );
  touch(at, radius);
}

/** When something last came into the device. */
export function fedAt({ pulses }: Band, { links }: SongState, id: number, now: number): number {
  const feeds = links.filter(({ type, b }) => type === 'feed' && b === id);
  const times = feeds.map((link) => pulses.get(linkKey(link))?.findLast((time) => time <= now));
  return Math.max(...times.map((time) => time ?? -Infinity), -Infinity);
}

/** The colour of what a wire leads into. */
export function feedColour(song: SongState, { b }: LinkRecord): KindColour {
  const part = byId(song, b)?.part;
  return isDevice(part) ? partColours[part] : 'ink-2';
}

/** How much a wire sends, as a dial in its middle. */
export function drawDial(c: CanvasRenderingContext2D, { x, y }: Point, share: number): void {
  const radius = 4.5;
  const top = -Math.PI / 2;
  c.lineWidth = 1;
  c.beginPath();
  c.arc(x, y, radius, 0, 2 * Math.PI);
  c.stroke();
  c.lineWidth = 2.5;
  c.lineCap = 'butt';
  c.beginPath();
  c.arc(x, y, radius, top, top + 2 * Math.PI * share);
  c.stroke();
}
