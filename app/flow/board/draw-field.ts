import {
  majorSteps,
  modulo,
  noteName,
  pitchName,
  scaleSteps,
  withSigns,
} from '../harmony/pitch-sets';
import type { NodeRecord, SongState } from '../song/song-records';
import { songMeters } from '../tables/song-meters';
import { highestRow, lowestRow, nodeX, nodeY, noteRow, type BoardPlaces } from './board-places';
import type { BoardSheet, MovingSheet } from './board-sheet';

const rows = Array.from({ length: highestRow - lowestRow + 1 }, (_, i) => lowestRow + i);

/** Like ruled paper: a line for each note of the scale, the root's firmer and named with its octave. */
export function drawScaleLines(sheet: BoardSheet, { root, scale }: SongState): void {
  const { c, places, pens } = sheet;
  const { field } = places;
  const steps = scaleSteps(scale) ?? majorSteps;
  const end = field.x + field.w + 16;
  for (const midi of rows) {
    const step = modulo(midi - root, 12);
    if (!steps.includes(step)) continue;
    const colour = pens.colour(step === 0 ? 'line-2' : 'line');
    const ink = c.createLinearGradient(field.x, 0, end, 0);
    ink.addColorStop(0, colour);
    ink.addColorStop(0.8, colour);
    ink.addColorStop(1, pens.colour('bg'));
    c.fillStyle = ink;
    c.fillRect(field.x + 2, noteRow(places, midi) - 0.5, end - field.x - 2, 1);
    writeNote(sheet, midi, root, pens.colour(step === 0 ? 'ink-2' : 'ink-3'));
  }
}

function writeNote(
  { c, places, pens }: BoardSheet,
  midi: number,
  root: number,
  colour: string,
): void {
  const isRoot = modulo(midi - root, 12) === 0;
  const isDense = noteRow(places, midi) - noteRow(places, midi + 1) < 9;
  if (isDense && !isRoot) return;
  c.font = `${isRoot ? 600 : 400} 10.5px ${pens.font}`;
  c.textAlign = 'right';
  c.fillStyle = colour;
  const name = isRoot ? noteName(midi) : pitchName(midi);
  c.fillText(withSigns(name), places.field.x - 7, noteRow(places, midi) + 3.5);
}

/** How far from the left edge a chord warms its lines. */
export const chordReach = ({ field }: BoardPlaces): number => field.x + field.w * 0.25;

/** The chord that sounds warms its lines, strongest at the names. */
export function drawChordLines(sheet: BoardSheet, root: number, pitches: readonly number[]): void {
  const { c, places, pens } = sheet;
  const { field } = places;
  const end = chordReach(places);
  const ink = c.createLinearGradient(field.x, 0, end, 0);
  ink.addColorStop(0, pens.colour('lit'));
  ink.addColorStop(1, 'transparent');
  for (const midi of rows) {
    if (!pitches.includes(midi % 12)) continue;
    c.globalAlpha = 0.5;
    c.fillStyle = ink;
    c.fillRect(field.x + 2, noteRow(places, midi) - 0.5, end - field.x - 2, 1);
    c.globalAlpha = 1;
    writeNote(sheet, midi, root, pens.colour('ember'));
  }
}

/** A node that is told of hangs on a thread from the names of the notes; its rhythm stands on it. */
export function drawRhythmLine({ c, places, pens }: BoardSheet, node: NodeRecord): void {
  const { field, radius } = places;
  const end = Math.round(nodeX(places, node) - radius - 10) + 0.5;
  const y = Math.round(nodeY(places, node)) + 0.5;
  if (end < field.x + 12) return;
  c.strokeStyle = pens.colour('edge');
  c.lineWidth = 1;
  c.lineCap = 'butt';
  c.beginPath();
  c.setLineDash([1, 3]);
  c.moveTo(field.x + 2, y);
  c.lineTo(end + 4, y);
  c.stroke();
  c.setLineDash([]);
  c.beginPath();
  for (let step = node.len - 1, x = end; step >= 0 && x > field.x + 12; step -= 1, x -= 5) {
    const half = (node.pat >> step) & 1 ? 4 : 1;
    c.moveTo(x, y - half);
    c.lineTo(x, y + half);
  }
  c.stroke();
}

/** The selected node is tied to its open panel. */
export function drawPanelLine(
  { c, places, pens }: BoardSheet,
  node: NodeRecord,
  panelAt: number,
): void {
  const y = Math.round(nodeY(places, node)) + 0.5;
  c.strokeStyle = pens.colour('ember');
  c.lineWidth = 1.5;
  c.lineCap = 'round';
  c.setLineDash([1, 5]);
  c.beginPath();
  c.moveTo(nodeX(places, node) + places.radius + 26, y);
  c.lineTo(panelAt, y);
  c.stroke();
  c.setLineDash([]);
}

const rulerStep = 7;
const rulerFoot = 22.5;

/** The printer's mark at the foot: a bar with its beats, and in ones and noughts its tempo and song number. */
export function drawBarRuler({ c, places, pens }: BoardSheet, song: SongState): void {
  const { field, height } = places;
  const steps = songMeters[song.meter].quarters * 4;
  const x = field.x + 4;
  const y = height - rulerFoot;
  const wide = steps * rulerStep;
  c.strokeStyle = pens.colour('line-2');
  c.lineWidth = 1;
  c.lineCap = 'butt';
  c.beginPath();
  for (let step = 0; step <= steps; step += 1) {
    const tall = step % steps === 0 ? 7 : step % 4 === 0 ? 5 : 2;
    c.moveTo(x + step * rulerStep + 0.5, y);
    c.lineTo(x + step * rulerStep + 0.5, y - tall);
  }
  c.moveTo(x, y);
  c.lineTo(x + wide + 1, y);
  const number = Number.parseInt(song.seed, 36) || 0;
  let at = x;
  for (const digit of `${Math.round(song.bpm).toString(2)} ${number.toString(2).slice(0, 18)}`) {
    if (digit === '1') {
      c.moveTo(at + 1.5, y + 10);
      c.lineTo(at + 1.5, y + 5);
    } else if (digit === '0') {
      c.moveTo(at, y + 7.5);
      c.lineTo(at + 3, y + 7.5);
    }
    at += digit === '1' ? 4 : 5;
    if (at > x + wide) break;
  }
  c.stroke();
}

/** Where in the bar the music is, from 0 to 1. */
export function drawBarPlace(
  { c, places, pens, touch }: MovingSheet,
  { meter }: SongState,
  share: number,
): void {
  const { field, height } = places;
  const x = field.x + 4.5 + share * songMeters[meter].quarters * 4 * rulerStep;
  c.fillStyle = pens.colour('lit');
  c.beginPath();
  c.arc(x, height - rulerFoot, 2.2, 0, 2 * Math.PI);
  c.fill();
  touch({ x, y: height - rulerFoot }, 4);
}
