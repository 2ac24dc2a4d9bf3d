import { svgNum } from '../../engine/svg-text';
import { markerLine, markerPath, type MarkerPoint } from '../../layout/marker-geometry';
import { arrowHead, arrowInset } from '../../layout/markers';
import type { RelationEnd } from './model';

const triangle: readonly MarkerPoint[] = [
  [0, 0],
  [12, 6],
  [12, -6],
];
const diamond: readonly MarkerPoint[] = [
  [0, 0],
  [8, 5],
  [16, 0],
  [8, -5],
];
const circleRadius = 5;

const insets: Readonly<Record<RelationEnd, number>> = {
  none: 0,
  aggregation: 16,
  extension: 12,
  composition: 16,
  dependency: arrowInset('arrow_point'),
  lollipop: 2 * circleRadius,
};

/** How far a relation stops short of an end with this marker. */
export const markerInset = (kind: RelationEnd): number => insets[kind];

/** A marker with its tip at (x, y); (dx, dy) is the direction into the box there, of length 1. */
export function drawRelationMarker(
  kind: RelationEnd,
  x: number,
  y: number,
  dx: number,
  dy: number,
  fill: string,
): string {
  const outline = (points: readonly MarkerPoint[], paint = '') =>
    markerPath(`${markerLine(x, y, dx, dy, points)}Z`, ` stroke-linejoin="round"${paint}`);
  switch (kind) {
    case 'extension':
      return outline(triangle);
    case 'aggregation':
      return outline(diamond);
    case 'composition':
      return outline(diamond, ` fill="${fill}"`);
    case 'dependency':
      return arrowHead('arrow_point', x, y, dx, dy, fill);
    case 'lollipop': {
      const place = `cx="${svgNum(x - dx * circleRadius)}" cy="${svgNum(y - dy * circleRadius)}"`;
      return `<circle class="dravik-marker" ${place} r="${circleRadius}"/>`;
    }
    case 'none':
      return '';
  }
}
