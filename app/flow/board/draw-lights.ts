import { activeEffect, type NodeRecord, type SongState } from '../song/song-records';
import { isPart, partColours } from '../tables/device-names';
import { effectColours, type KindColour } from '../tables/kind-colours';
import { nodeX, nodeY } from './board-places';
import { isBox, traceBody, type BoardSheet, type MovingSheet } from './board-sheet';
import { seedPlace } from './draw-nodes';

const fullCircle = 2 * Math.PI;
/** How far light spills out of a node. */
const spill = 22;

/**
 * The light of a struck node: warm inside, and what spills out has the colour of its effect. It is drawn once for
 * each shape and colour, and then only copied.
 */
export function makeLamp(
  { places: { radius }, pens }: BoardSheet,
  scale: number,
  { box, voice }: { readonly box: boolean; readonly voice: KindColour | null },
): HTMLCanvasElement {
  const lamp = document.createElement('canvas');
  const half = radius + spill;
  lamp.width = half * 2 * scale;
  lamp.height = lamp.width;
  const c = lamp.getContext('2d');
  if (!c) return lamp;
  c.scale(scale, scale);
  traceBody(c, { x: half, y: half, radius, box });
  c.fillStyle = pens.colour('light');
  c.shadowColor = pens.colour(voice ?? 'halo');
  c.shadowBlur = 20 * scale;
  c.globalAlpha = voice ? 0.4 : 1;
  c.fill();
  c.fill();
  c.globalAlpha = 1;
  c.shadowColor = 'transparent';
  c.fill();
  c.strokeStyle = pens.colour('lit');
  c.lineWidth = 1.5;
  c.stroke();
  return lamp;
}

export function drawLight(
  { c, places, pens, touch }: MovingSheet,
  node: NodeRecord,
  lamp: HTMLCanvasElement,
  glow: number,
): void {
  const half = places.radius + spill;
  c.globalCompositeOperation = pens.blend;
  c.globalAlpha = glow;
  const x = Math.round(nodeX(places, node));
  const y = Math.round(nodeY(places, node));
  c.drawImage(lamp, x - half, y - half, half * 2, half * 2);
  touch({ x, y }, half);
  c.globalCompositeOperation = 'source-over';
  c.globalAlpha = 1;
}

/** The colour in which a node sounds: its own as a device, or its effect's, or null for plain ones, which glow in ember. */
export function voiceOf(song: SongState, node: NodeRecord): KindColour | null {
  const { fx, fx2 } = node;
  const first = activeEffect(song, fx);
  const effect = effectColours[first === 'none' ? activeEffect(song, fx2) : first];
  const colour = isPart(node) ? partColours[node.part] : effect;
  // A grey seed among black ones would look switched off.
  return colour === 'ink-2' || colour === 'ink-3' ? null : colour;
}

/** The step that was just played. */
export function drawStruckStep(
  { c, places, pens }: BoardSheet,
  node: NodeRecord,
  { step, voice, glow }: { step: number; voice: KindColour | null; glow: number },
): void {
  if (step > 15) return;
  const seed = seedPlace(step);
  const { size } = places;
  c.globalAlpha = Math.min(1, glow * 2);
  c.fillStyle = pens.colour(voice ?? 'ember');
  c.beginPath();
  const x = Math.round(nodeX(places, node)) + seed.x * size;
  c.arc(x, Math.round(nodeY(places, node)) + seed.y * size, 3.4 * size, 0, fullCircle);
  c.fill();
  c.globalAlpha = 1;
}

/** Its rim is inked as far as the pattern has run, a bead ahead. The last round fades as the next begins. */
export function drawBead(
  { c, places, pens, touch }: MovingSheet,
  node: NodeRecord,
  { turn, voice, isChosen }: { turn: number; voice: KindColour | null; isChosen: boolean },
): void {
  const box = isBox(node);
  const radius = isChosen ? places.radius + 4.5 : box ? places.radius - 1 : places.radius;
  const ink = (from: number, to: number) => {
    c.beginPath();
    if (box) traceBoxRim(c, radius, from, to);
    else c.arc(0, 0, radius, (from - 0.25) * fullCircle, (to - 0.25) * fullCircle);
    c.stroke();
  };
  const x = Math.round(nodeX(places, node));
  const y = Math.round(nodeY(places, node));
  touch({ x, y }, radius + 4);
  c.save();
  c.translate(x, y);
  c.strokeStyle = pens.colour(voice ?? 'ink-3');
  c.lineCap = 'round';
  c.lineWidth = 1.75;
  if (turn < 0.12) {
    c.globalAlpha = 0.75 * (1 - turn / 0.12);
    ink(turn, 1);
  }
  c.globalAlpha = 0.75;
  ink(0, turn);
  c.globalAlpha = 1;
  c.lineWidth = 4.5;
  ink(turn, turn + 0.0005);
  c.restore();
}

/** Clockwise from the middle of the top, like a circle's. */
function traceBoxRim(c: CanvasRenderingContext2D, half: number, from: number, to: number): void {
  const corner = 10;
  const length = 8 * half - (8 - 2 * Math.PI) * corner;
  c.moveTo(0, -half);
  c.arcTo(half, -half, half, 0, corner);
  c.arcTo(half, half, 0, half, corner);
  c.arcTo(-half, half, -half, 0, corner);
  c.arcTo(-half, -half, 0, -half, corner);
  c.closePath();
  c.setLineDash([(to - from) * length, length]);
  c.lineDashOffset = -from * length;
}
