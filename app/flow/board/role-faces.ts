import type { NodeRecord, SongRole } from '../song/song-records';
import { nodeX, nodeY } from './board-places';
import type { MovingSheet } from './board-sheet';
import type { PlayerNow } from './player-sounds';
import type { Pens } from './theme-colours';

interface FaceState extends PlayerNow {
  readonly isStruck: boolean;
  /** Seconds of playing; null for faces that rest. */
  readonly time: number | null;
}

/** What a player's node wears, drawn around its middle. */
interface Face {
  readonly still: (c: CanvasRenderingContext2D, pens: Pens) => void;
  /** What playing moves. It lies on the rest, and is drawn at rest, too. */
  readonly moving: (c: CanvasRenderingContext2D, pens: Pens, now: FaceState) => void;
}

const whiteKeys = [0, 2, 4, 5, 7, 9, 11];
const blackKeys = [1, 3, 6, 8, 10];
/** After which white key each black one stands. */
const blackPlaces = [0, 1, 3, 4, 5];

const drawBlackKey = (c: CanvasRenderingContext2D, place: number): void =>
  c.fillRect(place * 5 - 14.25, -9, 3.5, 10.5);

const keys: Face = {
  still: (c, pens) => {
    c.strokeStyle = pens.colour('ink-2');
    c.lineWidth = 1;
    for (let key = 0; key < 7; key += 1) {
      c.beginPath();
      c.roundRect(key * 5 - 17.5, -9, 5, 18, 1);
      c.stroke();
    }
    c.fillStyle = pens.colour('ink');
    for (const place of blackPlaces) drawBlackKey(c, place);
  },
  moving: (c, pens, { pitches }) => {
    c.fillStyle = pens.colour('lit');
    for (const [key, pitch] of whiteKeys.entries()) {
      if (pitches.includes(pitch)) c.fillRect(key * 5 - 17, 2.25, 4, 6.25);
    }
    for (const [key, pitch] of blackKeys.entries()) {
      const place = blackPlaces[key];
      if (place !== undefined && pitches.includes(pitch)) drawBlackKey(c, place);
    }
  },
};

/** Where the dial begins, and how far it turns: C at the left, B at the right. */
const dial = { from: (-225 * Math.PI) / 180, turn: (270 * Math.PI) / 180 };

const knob: Face = {
  still: (c, pens) => {
    c.strokeStyle = pens.colour('ink');
    c.lineWidth = 1.25;
    c.beginPath();
    c.arc(0, 1, 10.5, 0, 2 * Math.PI);
    c.stroke();
    c.fillStyle = pens.colour('ink-3');
    for (let mark = 0; mark < 7; mark += 1) {
      const angle = dial.from + (mark / 6) * dial.turn;
      c.beginPath();
      c.arc(15 * Math.cos(angle), 1 + 15 * Math.sin(angle), 0.9, 0, 2 * Math.PI);
      c.fill();
    }
  },
  moving: (c, pens, { root, isStruck }) => {
    const angle = dial.from + ((root % 12) / 11) * dial.turn;
    c.strokeStyle = pens.colour(isStruck ? 'lit' : 'ink');
    c.lineWidth = 1.5;
    c.lineCap = 'round';
    c.beginPath();
    c.moveTo(0, 1);
    c.lineTo(8.5 * Math.cos(angle), 1 + 8.5 * Math.sin(angle));
    c.stroke();
  },
};

const faders: Face = {
  still: (c, pens) => {
    c.lineCap = 'round';
    c.strokeStyle = pens.colour('line-2');
    c.lineWidth = 1.5;
    c.beginPath();
    for (const x of [-9, 0, 9]) {
      c.moveTo(x, -13);
      c.lineTo(x, 13);
    }
    c.stroke();
  },
  moving: (c, pens, { time, pitches }) => {
    const moved = time === null ? 0 : -5 * Math.sin(1.3 * time);
    c.lineCap = 'round';
    c.lineWidth = 3;
    for (const [x, rest] of [
      [-9, 4],
      [0, -5],
      [9, 1],
    ] as const) {
      c.strokeStyle = pens.colour(x === 0 && pitches.length > 0 ? 'lit' : 'ink');
      c.beginPath();
      c.moveTo(x - 2.25, rest + moved);
      c.lineTo(x + 2.25, rest + moved);
      c.stroke();
    }
  },
};

/** In the order of `PlayerNow.drums`. */
const padPlaces = [
  [-14.5, -14.5],
  [1.5, -14.5],
  [-14.5, 1.5],
  [1.5, 1.5],
] as const;

function tracePad(c: CanvasRenderingContext2D, x: number, y: number): void {
  c.beginPath();
  c.roundRect(x, y, 13, 13, 3.5);
}

const pads: Face = {
  still: (c, pens) => {
    c.strokeStyle = pens.colour('ink');
    c.lineWidth = 1;
    for (const [x, y] of padPlaces) {
      tracePad(c, x, y);
      c.stroke();
    }
  },
  moving: (c, pens, { drums }) => {
    c.fillStyle = pens.colour('lit');
    for (const [drum, [x, y]] of padPlaces.entries()) {
      if (!drums[drum]) continue;
      tracePad(c, x, y);
      c.fill();
    }
  },
};

/** The players of a song wear what they play. */
export const roleFaces: Readonly<Record<SongRole, Face>> = {
  lead: keys,
  lead2: keys,
  chord: keys,
  sect: keys,
  bass: knob,
  pad: faders,
  drums: pads,
};

/** Draws what playing moves on a player's face. Other nodes have none. */
export function drawPlayer(
  { c, places, pens, touch }: MovingSheet,
  node: NodeRecord,
  now: FaceState,
): void {
  if (!node.sing) return;
  const at = { x: Math.round(nodeX(places, node)), y: Math.round(nodeY(places, node)) };
  c.save();
  c.translate(at.x, at.y);
  c.scale(places.size, places.size);
  c.globalAlpha = node.mute ? 0.35 : 1;
  roleFaces[node.sing].moving(c, pens, now);
  c.restore();
  touch(at, places.radius);
}
