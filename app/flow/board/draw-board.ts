import { second } from '~/base/durations';

import { audioNow, linkKey, type Band } from '../playing/band';
import { barAt } from '../playing/bar-grid';
import { partValue, type PartNode } from '../playing/device-steps';
import { soundName } from '../playing/sound-name';
import { chordAt } from '../playing/sounding-pitches';
import { labStore } from '../song/device-choices';
import { byId, type LinkRecord, type NodeRecord, type SongState } from '../song/song-records';
import { isModulator, isPart, partColours } from '../tables/device-names';
import type { BoardPlaces, Point } from './board-places';
import { isBox, isTold, type BoardChoice, type BoardSheet, type MovingSheet } from './board-sheet';
import { drawPartValue, fedAt } from './draw-devices';
import {
  chordReach,
  drawBarPlace,
  drawBarRuler,
  drawChordLines,
  drawPanelLine,
  drawRhythmLine,
  drawScaleLines,
} from './draw-field';
import { drawBead, drawLight, drawStruckStep, makeLamp, voiceOf } from './draw-lights';
import { drawSpark, drawTether, drawWire, drawWireSign, sparkTime } from './draw-links';
import { drawNode, drawNumber, drawPlate } from './draw-nodes';
import { coolingTime, followNode, glowOf, newLight, turnOf, type NodeLight } from './node-lights';
import { playerNow } from './player-sounds';
import { drawPlayer } from './role-faces';
import { readPens, type Pens } from './theme-colours';

interface BoardScene {
  readonly places: BoardPlaces;
  readonly choice: BoardChoice;
  /** The loose end of the link in hand. */
  readonly pointer: Point | null;
}

interface SoundingChord {
  readonly pitches: readonly number[];
  /** When it began to warm its lines. */
  readonly since: number;
}

/** A part of a picture, in its own pixels. */
type Part = readonly [left: number, top: number, width: number, height: number];

/** Seconds in which the lines of one chord cool and those of the next become warm. */
const chordChange = 1.2;
const noChord: SoundingChord = { pitches: [], since: Number.NEGATIVE_INFINITY };

/**
 * Draws the board. What stands still is painted once, in two pictures: the ruled ground, and wires, nodes and names.
 * With the warm lines of the chord between them they are the backdrop, on which a frame adds what moves and wipes what
 * moved before. All of it fades by the audio clock, so that a slow page looks the same.
 */
export class BoardPainter {
  readonly #band: Band;
  readonly #canvas: HTMLCanvasElement;
  readonly #calm = matchMedia('(prefers-reduced-motion: reduce)');
  readonly #ground = document.createElement('canvas');
  readonly #front = document.createElement('canvas');
  /** The still pictures together. */
  readonly #backdrop = document.createElement('canvas');
  /** By their notes. */
  readonly #chordLines = new Map<string, HTMLCanvasElement>();
  readonly #lamps = new Map<string, HTMLCanvasElement>();
  readonly #lights = new Map<number, NodeLight>();
  #pens: Pens;
  #places: BoardPlaces | undefined;
  #scale = 1;
  /** What the still pictures show; they are painted anew when any of it changed. */
  #shown: readonly unknown[] = [];
  #chord = noChord;
  #lastChord = noChord;
  /** The change from one to the other is over. */
  #isWarm = false;
  /** What the last frame drew over. */
  #touched: Part[] = [];
  /** Until then, in page time, a struck node may still glow. */
  #coolAt = 0;

  constructor(band: Band, canvas: HTMLCanvasElement) {
    this.#band = band;
    this.#canvas = canvas;
    this.#pens = readPens(canvas.parentElement ?? document.body);
  }

  /** To be called after a change of theme or accent. */
  changeColours(): void {
    this.#pens = readPens(this.#canvas.parentElement ?? document.body);
    this.#forget();
  }

  /** Everything is painted anew. */
  #forget(): void {
    this.#shown = [];
    this.#chordLines.clear();
    this.#lamps.clear();
  }

  /** Draws one frame. True while something still moves. */
  draw({ places, choice, pointer }: BoardScene): boolean {
    const { width, height } = places;
    if (width === 0 || height === 0) return false;
    const song = this.#band.song.get();
    const now = audioNow(this.#band);
    const { playing } = this.#band.view.get();
    const isNew = this.#paintStill(song, places, choice);
    this.#warmLines(song, places, now, isNew);

    const sheet = this.#movingSheet(places);
    if (!this.#calm.matches) for (const link of song.links) this.#drawSpark(sheet, song, link, now);
    for (const node of song.nodes) this.#drawPlaying(sheet, song, node, choice, now);
    if (playing && this.#band.planned > 0) {
      drawBarPlace(sheet, song, now < this.#band.startedAt ? 0 : barAt(this.#band, now).fraction);
    }
    if (choice.linkFrom !== null && pointer) drawTether(sheet, song, choice.linkFrom, pointer);
    return playing || performance.now() < this.#coolAt;
  }

  #sheetOf(canvas: HTMLCanvasElement, places: BoardPlaces): BoardSheet {
    const c = canvas.getContext('2d');
    if (!c) throw new Error('이 브라우저에서는 보드를 그릴 수 없어요');
    c.setTransform(this.#scale, 0, 0, this.#scale, 0, 0);
    return { c, places, pens: this.#pens };
  }

  /** Wipes what the last frame drew, and notes what this one does. */
  #movingSheet(places: BoardPlaces): MovingSheet {
    const sheet = this.#sheetOf(this.#canvas, places);
    for (const part of this.#touched) copyPart(sheet.c, this.#backdrop, part);
    this.#touched = [];
    const scale = this.#scale;
    const touch = ({ x, y }: Point, reach: number) => {
      const [left, top] = [Math.floor((x - reach) * scale), Math.floor((y - reach) * scale)];
      const size = Math.ceil(2 * reach * scale) + 1;
      // A node's bead lies within its light.
      const [x0 = 0, y0 = 0, wide = 0, high = 0] = this.#touched.at(-1) ?? [];
      const isInside =
        left >= x0 && top >= y0 && left + size <= x0 + wide && top + size <= y0 + high;
      if (!isInside) this.#touched.push([left, top, size, size]);
    };
    return { ...sheet, touch };
  }

  /** An empty picture as high as the board, and as wide unless `reach` says how far it is painted on. */
  #cleared(canvas: HTMLCanvasElement, places: BoardPlaces, reach = places.width): BoardSheet {
    const width = Math.round(reach * this.#scale);
    const height = Math.round(places.height * this.#scale);
    if (canvas.width !== width || canvas.height !== height) {
      Object.assign(canvas, { width, height });
    }
    const sheet = this.#sheetOf(canvas, places);
    sheet.c.clearRect(0, 0, places.width, places.height);
    return sheet;
  }

  /** False when nothing changed. */
  #paintStill(song: SongState, places: BoardPlaces, choice: BoardChoice): boolean {
    const { selected, hover, wire, linkFrom, panelAt } = choice;
    const lab = labStore.get();
    const scale = devicePixelRatio || 1;
    const { width, height, size } = this.#places ?? {};
    const isSame = places.width === width && places.height === height && places.size === size;
    if (!isSame || scale !== this.#scale) this.#forget();
    // The name of a node says its note, which follows the chord.
    const chord = selected === null && hover === null ? null : this.#band.view.get().chord;
    const shown = [song, places, selected, hover, wire, linkFrom, panelAt, lab, chord];
    if (this.#shown.length > 0 && shown.every((each, at) => each === this.#shown[at])) {
      return false;
    }
    this.#shown = shown;
    this.#places = places;
    this.#scale = scale;
    for (const canvas of [this.#canvas, this.#backdrop]) this.#cleared(canvas, places);

    const ground = this.#cleared(this.#ground, places);
    ground.c.fillStyle = this.#pens.colour('bg');
    ground.c.fillRect(0, 0, places.width, places.height);
    drawScaleLines(ground, song);
    if (song.nodes.length > 0) drawBarRuler(ground, song);
    const told = song.nodes.filter((node) => isTold(choice, node));
    for (const node of told) if (!isPart(node)) drawRhythmLine(ground, node);
    const opened = selected === null ? undefined : byId(song, selected);
    if (opened && panelAt !== null) drawPanelLine(ground, opened, panelAt);

    const front = this.#cleared(this.#front, places);
    const isChosen = ({ a, b }: LinkRecord) => a === selected || b === selected;
    const wires = [...song.links].sort((one, other) => +isChosen(one) - +isChosen(other));
    const lookOf = (link: LinkRecord) => ({
      isChosen: isChosen(link),
      isTold: wire?.a === link.a && wire.b === link.b,
      withLab: lab.links,
    });
    for (const link of wires) drawWire(front, song, link, lookOf(link));
    const nameOf = (node: NodeRecord) =>
      soundName(this.#band, node).replace('#', '♯') + (node.rev ? ' ◂' : '');
    const valueOf = (node: PartNode) => partValue(this.#band, node).label;
    const look = { song, choice, lab, nameOf, valueOf };
    const others = song.nodes.filter((each) => !told.includes(each));
    for (const node of others) drawPlate(front, node, look);
    for (const node of others) drawNode(front, node, look);
    for (const link of wires) drawWireSign(front, song, link, lookOf(link));
    // What is told of lies on top, with all its words.
    for (const node of told) {
      drawPlate(front, node, look);
      drawNode(front, node, look);
    }
    if (linkFrom !== null) for (const node of song.nodes) drawNumber(front, node);
    return true;
  }

  /** Puts the still pictures together, with the lines of the chord between them. */
  #warmLines(song: SongState, places: BoardPlaces, now: number, isNew: boolean): void {
    const { playing } = this.#band.view.get();
    const pitches = (playing && song.chord && chordAt(this.#band, now)?.pitches) || noChord.pitches;
    if (pitches.join() !== this.#chord.pitches.join()) {
      this.#lastChord = playing ? this.#chord : noChord;
      this.#chord = { pitches, since: now };
      this.#isWarm = false;
    }
    if (this.#isWarm && !isNew) return;
    const come = playing ? Math.min(1, (now - this.#chord.since) / chordChange) : 1;
    this.#isWarm = come === 1;

    const { c } = this.#sheetOf(this.#backdrop, places);
    const { width, height } = this.#backdrop;
    const part: Part = [0, 0, isNew ? width : Math.ceil(chordReach(places) * this.#scale), height];
    copyPart(c, this.#ground, part);
    for (const [chord, strength] of [
      [this.#lastChord, 1 - come],
      [this.#chord, come],
    ] as const) {
      if (chord.pitches.length === 0 || strength === 0) continue;
      c.globalAlpha = strength;
      copyPart(c, this.#chordLinesOf(song, places, chord.pitches), part);
      c.globalAlpha = 1;
    }
    copyPart(c, this.#front, part);
    this.#touched.push(part);
  }

  #chordLinesOf(
    song: SongState,
    places: BoardPlaces,
    pitches: readonly number[],
  ): HTMLCanvasElement {
    const key = `${song.root} ${pitches.join()}`;
    const known = this.#chordLines.get(key);
    if (known) return known;
    if (this.#chordLines.size > 12) this.#chordLines.clear();
    const lines = document.createElement('canvas');
    // A dozen of these in the size of a large board would take half a gigabyte.
    drawChordLines(this.#cleared(lines, places, chordReach(places)), song.root, pitches);
    this.#chordLines.set(key, lines);
    return lines;
  }

  #drawSpark(sheet: MovingSheet, song: SongState, link: LinkRecord, now: number): void {
    const fired = this.#band.pulses.get(linkKey(link))?.findLast((time) => time <= now);
    if (fired === undefined || now - fired >= sparkTime) return;
    drawSpark(sheet, song, link, (now - fired) / sparkTime);
  }

  #drawPlaying(
    sheet: MovingSheet,
    song: SongState,
    node: NodeRecord,
    { selected }: BoardChoice,
    now: number,
  ): void {
    const light = this.#lights.get(node.id) ?? newLight();
    this.#lights.set(node.id, light);
    if (followNode(light, this.#band.nodes.get(node.id), now)) {
      this.#coolAt = performance.now() + coolingTime * second;
    }
    if (isPart(node)) this.#followPart(sheet, song, node, light, now);
    if (node.mute) {
      this.#drawFace(sheet, node, light, now);
      return;
    }
    const voice = voiceOf(song, node);
    const glow = glowOf(light, node, now) * (isPart(node) ? 0.6 : 1);
    if (glow > 0.04) {
      drawLight(sheet, node, this.#lampOf(sheet, isBox(node), voice), glow);
      if (!node.sing && light.step !== null) {
        drawStruckStep(sheet, node, { step: light.step, voice, glow });
      }
    }
    this.#drawFace(sheet, node, light, now);
    const turn = this.#calm.matches ? null : turnOf(this.#band, light, node, now);
    if (turn !== null) drawBead(sheet, node, { turn, voice, isChosen: node.id === selected });
  }

  /** Moves the face of a player. */
  #drawFace(sheet: MovingSheet, node: NodeRecord, light: NodeLight, now: number): void {
    if (!node.sing) return;
    const isMoving = this.#band.view.get().playing && !this.#calm.matches;
    const time = isMoving && !node.mute ? now : null;
    const isStruck = glowOf(light, node, now) > 0.3;
    drawPlayer(sheet, node, { ...playerNow(this.#band, node, light.step, now), isStruck, time });
  }

  /** Shows what a part is set to, and lets a device light up by what comes in while its gate is open. */
  #followPart(
    sheet: MovingSheet,
    song: SongState,
    node: PartNode,
    light: NodeLight,
    now: number,
  ): void {
    const step = this.#band.view.get().playing && !node.mute ? light.step : null;
    const isOpen = step !== null && (node.pat & (1 << step)) !== 0;
    if (isOpen) light.struck = Math.max(light.struck, fedAt(this.#band, song, node.id, now));
    const colour = partColours[node.part];
    const value = isModulator(node.part) ? partValue(this.#band, node, now).value : Number(isOpen);
    drawPartValue(sheet, node, { value, colour });
    if (isOpen) drawStruckStep(sheet, node, { step, voice: colour, glow: 1 });
  }

  #lampOf(sheet: BoardSheet, box: boolean, voice: ReturnType<typeof voiceOf>): HTMLCanvasElement {
    const key = `${box} ${voice}`;
    const lamp = this.#lamps.get(key) ?? makeLamp(sheet, this.#scale, { box, voice });
    this.#lamps.set(key, lamp);
    return lamp;
  }
}

function copyPart(c: CanvasRenderingContext2D, picture: HTMLCanvasElement, part: Part): void {
  const [left, top, width, height] = part;
  c.save();
  c.resetTransform();
  c.drawImage(picture, left, top, width, height, left, top, width, height);
  c.restore();
}
