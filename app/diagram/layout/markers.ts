import { svgNum } from '../engine/svg-text';
import { gapBehind } from './edge-path';
import { markerLine, markerPath, type MarkerPoint } from './marker-geometry';
import type { Side } from './sides';

/** The length of a triangle. */
export const arrowLength = 8;
const arrowHalfWidth = arrowLength * 0.42;
const circleRadius = 3.5;
/** How far the middles of circles and crosses lie behind the tip. */
const middleBehind = 4;

const insets: ReadonlyMap<string, number> = new Map([
  ['arrow_point', 7],
  ['arrow_circle', 8],
  ['arrow_cross', 4],
]);

/** How far an edge stops short of an end with this marker: 0 for names that are no marker. */
export const arrowInset = (kind: string): number => insets.get(kind) ?? 0;

/** A marker with its tip at (x, y); (dx, dy) is the direction of travel there, of length 1. */
export function arrowHead(
  kind: string,
  x: number,
  y: number,
  dx: number,
  dy: number,
  fill: string,
  stroke = 'none',
): string {
  const line = (...points: readonly MarkerPoint[]) => markerLine(x, y, dx, dy, points);
  const paint = ` fill="${fill}" stroke="${stroke}"`;
  switch (kind) {
    case 'arrow_point': {
      const outline = line([0, 0], [arrowLength, arrowHalfWidth], [arrowLength, -arrowHalfWidth]);
      return markerPath(`${outline}Z`, paint);
    }
    case 'arrow_circle': {
      const middle = `cx="${svgNum(x - dx * middleBehind)}" cy="${svgNum(y - dy * middleBehind)}"`;
      return `<circle class="dravik-marker" ${middle} r="${circleRadius}"${paint}/>`;
    }
    case 'arrow_cross': {
      const front = middleBehind - circleRadius;
      const back = middleBehind + circleRadius;
      return markerPath(
        line([back, -circleRadius], [front, circleRadius]) +
          line([back, circleRadius], [front, -circleRadius]),
      );
    }
    default:
      return '';
  }
}

/**
 * Keeps the ends of edges that meet one side of a node in step: all stay straight as long as the largest marker there
 * needs. Every end is added before the first is asked for.
 */
export function markerGaps() {
  const gaps = new Map<string, number>();
  const keyOf = (node: number, side: Side) => `${node} ${side}`;
  return {
    add(node: number, side: Side | undefined, kind: string): void {
      const gap = gapBehind(arrowInset(kind));
      if (side && gap > this.of(node, side)) gaps.set(keyOf(node, side), gap);
    },
    of: (node: number, side: Side | undefined): number =>
      (side && gaps.get(keyOf(node, side))) ?? 0,
  };
}
