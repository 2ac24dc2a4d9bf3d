import { twoDigits } from '~/grammar/days';

import { activeEffect, byId, type NodeRecord, type SongState } from '../song/song-records';
import type { PartNode } from '../playing/device-steps';
import type { LabFlags } from '../song/device-choices';
import { effectNames } from '../tables/effect-names';
import { boardParts, isPart, partColours } from '../tables/device-names';
import { instrumentNames } from '../tables/instrument-names';
import { divisionColour, effectColours } from '../tables/kind-colours';
import {
  articulationMarks,
  hairpinMarks,
  ornamentMarks,
  playingMarks,
} from '../tables/playing-marks';
import { fermataDrawing } from '../tables/score-drawings';
import { nodeX, nodeY, type BoardPlaces, type Point } from './board-places';
import { isBox, isTold, traceBody, type BoardChoice, type BoardSheet } from './board-sheet';
import { drawPlugs, drawTrack } from './draw-devices';
import { drawSign, nodeDrawing } from './instrument-badges';
import { linkTypeFor } from './link-types';
import { roleFaces } from './role-faces';
import { signReach, wireRoute } from './wire-routes';

interface NodeLook {
  readonly song: SongState;
  readonly choice: BoardChoice;
  readonly lab: LabFlags;
  /** Its whole name, for when it is told of. */
  readonly nameOf: (node: NodeRecord) => string;
  /** What a part is set to. */
  readonly valueOf: (node: PartNode) => string;
}

const fullCircle = 2 * Math.PI;

/** A node at rest: what plays, its rhythm, and how long its notes are. Its plate is drawn before. */
export function drawNode(sheet: BoardSheet, node: NodeRecord, look: NodeLook): void {
  const { c, places, pens } = sheet;
  const { choice } = look;
  const x = Math.round(nodeX(places, node));
  const y = Math.round(nodeY(places, node));
  const isChosen = node.id === choice.selected || node.id === choice.linkFrom;
  c.globalAlpha = node.mute ? 0.35 : isOutOfReach(node, look) ? 0.4 : 1;
  if (isPart(node)) drawPlugs(sheet, { x, y });
  traceBody(c, { x, y, radius: places.radius, box: isBox(node) });
  c.fillStyle = pens.colour(isPart(node) ? 'bg' : 'surface');
  c.fill();
  c.strokeStyle = pens.colour(isChosen ? 'ember' : isTold(choice, node) ? 'ink' : 'edge');
  c.lineWidth = isChosen ? 2 : 1;
  c.stroke();
  c.save();
  c.translate(x, y);
  c.scale(places.size, places.size);
  if (node.sing) roleFaces[node.sing].still(c, pens);
  else drawSteps(sheet, node);
  if (isPart(node)) drawTrack(sheet);
  c.restore();
  drawName(sheet, node, look);
  if (!isPart(node)) drawLength(sheet, node, isTold(choice, node));
  if (isTold(choice, node)) {
    drawDetails(sheet, node, look);
    drawHandle(sheet, node);
  }
  c.globalAlpha = 1;
}

/** While a link is in hand, what it can't lead to steps back. */
function isOutOfReach(node: NodeRecord, { song, choice }: NodeLook): boolean {
  const from = choice.linkFrom === null ? undefined : byId(song, choice.linkFrom);
  return from !== undefined && from !== node && linkTypeFor(from, node) === null;
}

/** Where step i of a pattern lies in a node at full size, from its middle: four rows of four. */
export const seedPlace = (step: number) => ({
  x: (step % 4) * 7.5 - 11.25,
  y: Math.floor(step / 4) * 7.5 - 11.25,
});

/** A full seed sounds, a speck rests; what lies beyond the length isn't there. */
function drawSteps({ c, pens }: BoardSheet, { len, pat }: NodeRecord): void {
  for (let step = 0; step < Math.min(16, len); step += 1) {
    const isOn = (pat >> step) & 1;
    const { x, y } = seedPlace(step);
    c.fillStyle = pens.colour(isOn ? 'ink' : 'ink-3');
    c.beginPath();
    c.arc(x, y, isOn ? 2.6 : 0.8, 0, fullCircle);
    c.fill();
  }
}

const roleNames = { bass: '베이스', drums: '드럼' } as const;

function shortName(node: NodeRecord): string {
  if (isPart(node)) return boardParts[node.part].title;
  const { sing, inst } = node;
  return sing === 'bass' || sing === 'drums' ? roleNames[sing] : instrumentNames[inst];
}

interface Words {
  readonly x: number;
  readonly y: number;
  readonly colour: string;
  readonly weight?: number;
  readonly align?: CanvasTextAlign;
}

/** Writes over wires and lines, which make room. */
function write({ c, pens }: BoardSheet, text: string, words: Words): void {
  const { x, y, colour, weight = 400, align = 'center' } = words;
  c.font = `${weight} 12px ${pens.font}`;
  c.textAlign = align;
  c.lineJoin = 'round';
  c.lineWidth = 4;
  c.strokeStyle = pens.colour('bg');
  c.strokeText(text, x, y);
  c.fillStyle = colour;
  c.fillText(text, x, y);
}

interface NamePlate {
  readonly text: string;
  readonly left: number;
  readonly top: number;
  readonly width: number;
}

const plateHeight = 18;
const barePlate = 28;

/** Where a node's sign and name stand. Of a node at rest the name gives way to others. */
function plateOf(sheet: BoardSheet, node: NodeRecord, { song, choice, nameOf }: NodeLook) {
  const { c, places, pens } = sheet;
  const told = isTold(choice, node);
  const x = Math.round(nodeX(places, node));
  const top = Math.round(nodeY(places, node)) + places.radius + 6;
  const plate = (text: string): NamePlate => {
    c.font = `${told ? 600 : 400} 12px ${pens.font}`;
    const width = barePlate + (text ? c.measureText(text).width + 5 : 0);
    return { text, left: x - width / 2, top, width };
  };
  if (told) return plate(nameOf(node));
  const named = plate(places.isRoomy ? shortName(node) : '');
  const isTaken =
    song.nodes.some((other) => other !== node && touchesNode(places, named, other)) ||
    song.links.some((link) => touchesSign(named, wireRoute(places, song, link)?.mid));
  return isTaken ? plate('') : named;
}

/** Whether a plate would touch another node or its sign. */
function touchesNode(places: BoardPlaces, { left, top, width }: NamePlate, other: NodeRecord) {
  const { radius } = places;
  const [x, y] = [nodeX(places, other), nodeY(places, other)];
  const half = Math.max(radius, barePlate / 2);
  const isBeside = x + half < left || x - half > left + width;
  return !isBeside && y - radius < top + plateHeight && y + radius + 6 + plateHeight > top;
}

const touchesSign = ({ left, top, width }: NamePlate, mid: Point | undefined): boolean =>
  mid !== undefined &&
  Math.abs(mid.x - left - width / 2) < width / 2 + signReach &&
  Math.abs(mid.y - top - plateHeight / 2) < plateHeight / 2 + signReach;

/** Lets lines and wires make room for what is written under a node. */
export function drawPlate(sheet: BoardSheet, node: NodeRecord, look: NodeLook): void {
  const { c, pens } = sheet;
  const { left, top, width } = plateOf(sheet, node, look);
  c.fillStyle = pens.colour('bg');
  c.beginPath();
  c.roundRect(left, top, width, plateHeight, 6);
  c.fill();
}

function drawName(sheet: BoardSheet, node: NodeRecord, look: NodeLook): void {
  const { c, pens } = sheet;
  const { text, left, top } = plateOf(sheet, node, look);
  const told = isTold(look.choice, node);
  const colour = pens.colour(told ? 'ink' : 'ink-2');
  const weight = told ? 600 : 400;
  if (text) write(sheet, text, { x: left + 27, y: top + 13, colour, weight, align: 'left' });
  drawSign(c, nodeDrawing(node), { at: { x: left + 14, y: top + 9 }, size: 16, colour });
}

/** Half the size of the diamond that stands for a note's length at rest. */
const grains = new Map([
  [2, 4.75],
  [4, 4.25],
  [8, 3.5],
]);

/** The length of the notes: at rest a grain, large for long ones; told of, the number in it. */
function drawLength({ c, places, pens }: BoardSheet, node: NodeRecord, told: boolean): void {
  const { radius, size } = places;
  const away = isBox(node) ? radius + 3 : radius * 0.71 + 6;
  const x = Math.round(nodeX(places, node)) + (told ? radius + 4 : away);
  const y = Math.round(nodeY(places, node)) - (told ? radius + 1 : away);
  const half = told ? 11 : size * (grains.get(node.div) ?? 2.75);
  c.fillStyle = pens.colour(divisionColour(node.div));
  c.beginPath();
  c.moveTo(x, y - half);
  c.lineTo(x + half, y);
  c.lineTo(x, y + half);
  c.lineTo(x - half, y);
  c.fill();
  if (!told) return;
  c.font = `600 10.5px ${pens.font}`;
  c.textAlign = 'center';
  c.fillStyle = pens.colour('bg');
  c.fillText(String(node.div), x, y + 3.75);
}

/** Number, effects and marks come with the pointer or the choice. */
function drawDetails(sheet: BoardSheet, node: NodeRecord, look: NodeLook): void {
  const { c, places, pens } = sheet;
  const { song, lab } = look;
  const { radius } = places;
  const x = Math.round(nodeX(places, node));
  const y = Math.round(nodeY(places, node));
  drawNumber(sheet, node);
  if (isPart(node)) {
    const colour = pens.colour(partColours[node.part]);
    write(sheet, look.valueOf(node), { x, y: y + radius + 35, colour });
    return;
  }
  const effects = [activeEffect(song, node.fx), activeEffect(song, node.fx2)].filter(
    (fx) => fx !== 'none',
  );
  const [effect] = effects;
  if (effect) {
    const names = effects.map((fx) => effectNames[fx]).join(' + ');
    write(sheet, names, { x, y: y + radius + 35, colour: pens.colour(effectColours[effect]) });
  }
  const marks = lab.expr ? marksOf(node) : '';
  if (marks) {
    c.font = 'italic 600 14px "Times New Roman", Georgia, serif';
    c.textAlign = 'right';
    c.fillStyle = pens.colour('ink');
    c.fillText(marks, x - radius * 0.7, y - radius + 1);
  }
  if (lab.expr && node.ferm) {
    const at = { x: x - radius * 0.7 - c.measureText(marks).width - 12, y: y - radius - 4 };
    drawSign(c, fermataDrawing, { at, size: 17, colour: pens.colour('ink') });
  }
  if (lab.depth) {
    const colour = pens.colour('ink-2');
    write(sheet, String(node.layer + 1), { x: x + radius + 4, y: y + radius + 2, colour });
  }
}

/** In link mode all nodes show their numbers. */
export function drawNumber(sheet: BoardSheet, node: NodeRecord): void {
  const { places, pens } = sheet;
  const x = Math.round(nodeX(places, node));
  const y = Math.round(nodeY(places, node)) - places.radius - 8;
  write(sheet, twoDigits(node.id), { x, y, colour: pens.colour('ink-3') });
}

const marksOf = ({ dyn, art, hair, orn, ped, vib, gliss }: NodeRecord): string =>
  [
    dyn,
    art && articulationMarks[art].symbol,
    hair && hairpinMarks[hair].symbol,
    orn && ornamentMarks[orn].symbol,
    ped && playingMarks.ped.symbol,
    vib && playingMarks.vib.symbol,
    gliss && playingMarks.gliss.symbol,
  ]
    .filter(Boolean)
    .join(' ');

/** The square that is dragged to another node. */
function drawHandle({ c, places, pens }: BoardSheet, node: NodeRecord): void {
  const x = Math.round(nodeX(places, node)) + places.radius;
  const y = Math.round(nodeY(places, node)) + 9.5;
  c.strokeStyle = pens.colour('ink');
  c.lineWidth = 1.25;
  c.lineCap = 'round';
  c.beginPath();
  c.moveTo(x + 3, y);
  c.lineTo(x + 11, y);
  c.stroke();
  c.beginPath();
  c.roundRect(x + 11.5, y - 4.5, 9, 9, 2);
  c.fillStyle = pens.colour('surface');
  c.fill();
  c.stroke();
}
