import { escapeXml, svgNum } from '../../engine/svg-text';
import { drawBox } from '../../kit/drawing/box-drawing';
import { baselineShift } from '../../kit/drawing/label-drawing';
import { circle } from '../../kit/shapes/shape-geometry';
import { arrowHead, arrowInset, arrowLength } from '../../layout/markers';
import { markerLine, markerPath } from '../../layout/marker-geometry';
import type { HeadKind, MessageLine } from './arrows';
import type { Badge } from './columns';

const halfWidth = 4.5;
const stickWidth = 5;

const kitMarkers: Partial<Record<HeadKind, string>> = {
  point: 'arrow_point',
  cross: 'arrow_cross',
};

/** How far the line stops short of its heads. */
export const headInset = ({ head }: MessageLine): number => arrowInset(kitMarkers[head] ?? '');

/** The head of a message with its tip at (x, y), pointing to the right for 1 and to the left for -1. */
export function drawMessageHead(
  head: HeadKind,
  x: number,
  y: number,
  direction: number,
  isAtSender: boolean,
  colour: string,
  stroke = 'none',
): string {
  const line = (...points: Parameters<typeof markerLine>[4]) =>
    markerLine(x, y, direction, 0, points);
  // A head at the sender looks back, so what is left for the message is right for the head.
  const side = head.endsWith('Left') === isAtSender ? 1 : -1;
  switch (head) {
    case 'none':
      return '';
    case 'point':
    case 'cross':
      return arrowHead(kitMarkers[head] ?? '', x, y, direction, 0, colour, stroke);
    case 'open':
      return markerPath(
        line([arrowLength, -halfWidth], [0, 0], [arrowLength, halfWidth]),
        ' stroke-linejoin="round"',
      );
    case 'halfLeft':
    case 'halfRight':
      return markerPath(
        `${line([0, 0], [arrowLength, halfWidth * side], [arrowLength, 0])}Z`,
        ` fill="${colour}" stroke="${stroke}"`,
      );
    case 'stickLeft':
    case 'stickRight':
      return markerPath(line([0, 0], [arrowLength, stickWidth * side]));
  }
}

/** Where a message is joined to a lifeline. */
export const dotRadius = 4;
export const drawDot = (x: number, y: number, colour: string): string =>
  circle(dotRadius, ` class="dravik-central" fill="${colour}" stroke="none"`, x, y);

export const badgeHeight = 16;

/** The number of a message with its middle at (x, y). */
export function drawBadge({ text, width }: Badge, x: number, y: number, size: number): string {
  const plate = ` rx="${badgeHeight / 2}" fill="var(--_l)" stroke="none"`;
  return (
    '<g class="dravik-sequence-number">' +
    drawBox(x - width / 2, y - badgeHeight / 2, width, badgeHeight, plate) +
    `<text x="${svgNum(x)}" y="${svgNum(y + baselineShift * size)}" text-anchor="middle"` +
    ` font-size="${size}" fill="var(--_bg)" stroke="none">${escapeXml(text)}</text></g>`
  );
}
