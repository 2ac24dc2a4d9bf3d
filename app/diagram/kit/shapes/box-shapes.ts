import { svgNum } from '../../engine/svg-text';
import { drawBox } from '../drawing/box-drawing';
import {
  around,
  boxSize,
  circle,
  cornered,
  ellipticInset,
  radiusRect,
  sideSpan,
  strokes,
} from './shape-geometry';
import type { ShapeEntry, ShapeFamily } from './shape-types';
import { path } from '../drawing/svg-path';

const cornerCut = 10;
/** How far lines that run along a side lie from it. */
const lineInset = 8;
const barHeight = 12;
const headRadius = 13;

/** A rectangle with a decoration. */
const decorated = (
  size: ShapeEntry['size'],
  decoration: (w: number, h: number) => string,
): ShapeEntry => ({
  size,
  span: sideSpan,
  draw: (w, h, fill, line) => radiusRect(w, h, fill) + strokes(decoration(w, h), line),
});

const columnLine = (w: number, h: number) => path`M${lineInset - w / 2},${-h / 2}V${h / 2}`;
const rowLine = (w: number, h: number) => path`M${-w / 2},${lineInset - h / 2}H${w / 2}`;
const barLine = (w: number, h: number) => path`M${-w / 2},${barHeight - h / 2}H${w / 2}`;

/** A curly brace whose tip points to the left for -1, to the right for 1. */
function brace(x: number, h: number, direction: -1 | 1): string {
  const step = 6 * direction;
  const middle = x + step;
  return (
    path`M${x},${-h / 2}Q${middle},${-h / 2} ${middle},${6 - h / 2}V-6Q${middle},0 ${middle + step},0` +
    path`Q${middle},0 ${middle},6V${h / 2 - 6}Q${middle},${h / 2} ${x},${h / 2}`
  );
}

/** A shape without a body; an invisible one catches the pointer. */
const bare = (
  size: ShapeEntry['size'],
  braces: (w: number, h: number) => string = () => '',
): ShapeEntry => ({
  size,
  bare: true,
  draw(w, h, _fill, line) {
    const lines = braces(w, h);
    const body = drawBox(-w / 2, -h / 2, w, h, ' fill="none" stroke="none"');
    return body + (lines && strokes(lines, line));
  },
});

/** What every unknown shape is drawn as. */
export const rectShape: ShapeEntry = {
  size: boxSize,
  span: sideSpan,
  draw: (w, h, fill) => radiusRect(w, h, fill),
};

/** Rectangles of all kinds. */
export const boxShapes: ShapeFamily = {
  rect: rectShape,
  rounded: {
    size: boxSize,
    span: sideSpan,
    draw: (w, h, fill) =>
      drawBox(-w / 2, -h / 2, w, h, ` rx="${svgNum(Math.min(12, h / 2))}"${fill}`),
  },
  'notch-rect': {
    size: boxSize,
    span: sideSpan,
    ...cornered((w, h) => [
      [cornerCut - w / 2, -h / 2],
      [w / 2, -h / 2],
      [w / 2, h / 2],
      [-w / 2, h / 2],
      [-w / 2, cornerCut - h / 2],
    ]),
  },
  'notch-pent': {
    size: around(36),
    span: sideSpan,
    ...cornered((w, h) => [
      [cornerCut - w / 2, -h / 2],
      [w / 2 - cornerCut, -h / 2],
      [w / 2, cornerCut - h / 2],
      [w / 2, h / 2],
      [-w / 2, h / 2],
      [-w / 2, cornerCut - h / 2],
    ]),
  },
  /** Only its top and bottom have a line. */
  datastore: {
    size: boxSize,
    span: sideSpan,
    draw: (w, h, fill, line) =>
      drawBox(-w / 2, -h / 2, w, h, fill.replace('stroke="var(--_b)"', 'stroke="none"')) +
      strokes(path`M${-w / 2},${-h / 2}H${w / 2}M${-w / 2},${h / 2}H${w / 2}`, line),
  },
  'tag-rect': decorated(boxSize, (w, h) => path`M${w / 2 - 12},${h / 2}L${w / 2},${h / 2 - 12}`),
  'fr-rect': decorated(
    around(52),
    (w, h) => columnLine(w, h) + path`M${w / 2 - lineInset},${-h / 2}V${h / 2}`,
  ),
  'lin-rect': decorated(around(44), columnLine),
  'div-rect': decorated(around(36, 32, 4), rowLine),
  'win-pane': decorated(around(44, 32, 4), (w, h) => columnLine(w, h) + rowLine(w, h)),
  console: decorated(around(36, 36, 6, 72), (w, h) => {
    const [left, top] = [-w / 2, -h / 2];
    return (
      barLine(w, h) +
      path`M${left + 7},${top + 4}L${left + 10},${top + 6.5}L${left + 7},${top + 9}` +
      path`M${left + 13},${top + 9}H${left + 17}`
    );
  }),
  browser: {
    size: around(36, 36, 6, 72),
    span: sideSpan,
    draw(w, h, fill, line) {
      const buttons = [8, 15, 22].map((x) =>
        circle(1.5, ` fill="none"${line}`, x - w / 2, 6 - h / 2),
      );
      return radiusRect(w, h, fill) + strokes(barLine(w, h), line) + buttons.join('');
    },
  },
  'st-rect': {
    size: around(44, 32, 4),
    span: (w, h, vertical) => (vertical ? h : w) - 32,
    draw: (w, h, fill) =>
      [0, 4, 8]
        .map((step) => radiusRect(w - 8, h - 8, fill, 8 - step - w / 2, step - h / 2))
        .join(''),
  },
  folder: {
    size: around(36, 32, 4, 64),
    ...cornered((w, h) => {
      const tab = Math.min(0.4 * w, 48) - w / 2;
      const top = 8 - h / 2;
      return [
        [-w / 2, -h / 2],
        [tab, -h / 2],
        [tab + 8, top],
        [w / 2, top],
        [w / 2, h / 2],
        [-w / 2, h / 2],
      ];
    }),
  },
  person: {
    size: around(36, 50, 13, 56),
    inset(_w, _h, side, offset) {
      if (side !== 'top') return 0;
      return Math.abs(offset) < headRadius ? 1 + ellipticInset(offset, headRadius, headRadius) : 26;
    },
    draw: (w, h, fill) =>
      drawBox(-w / 2, 26 - h / 2, w, h - 26, ` rx="12"${fill}`) +
      circle(headRadius, fill, 0, 1 + headRadius - h / 2),
  },
  /** Stands for everything in a closed group. */
  collapsedGroup: {
    size: around(44, 32, -2),
    draw: (w, h, fill) =>
      radiusRect(w - 12, h - 8, fill, 6 - w / 2, 8 - h / 2) +
      radiusRect(w, h - 4, fill, -w / 2, -h / 2),
  },
  text: { ...bare(around(8, 8)), span: sideSpan },
  brace: bare(around(48), (w, h) => brace(12 - w / 2, h, -1)),
  'brace-r': bare(around(48), (w, h) => brace(w / 2 - 12, h, 1)),
  braces: bare(around(60), (w, h) => brace(12 - w / 2, h, -1) + brace(w / 2 - 12, h, 1)),
};
