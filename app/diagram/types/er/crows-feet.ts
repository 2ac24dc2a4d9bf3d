import { svgNum } from '../../engine/svg-text';
import { markerLine, markerPath, type MarkerPoint } from '../../layout/marker-geometry';
import type { Cardinality } from './model';

const ground = ' fill="var(--_bg)"';
const circleRadius = 3.5;

const bar = (behind: number): readonly MarkerPoint[] => [
  [behind, -5],
  [behind, 5],
];
const foot: readonly MarkerPoint[] = [
  [0, -6],
  [10, 0],
  [0, 6],
];
const diamond: readonly MarkerPoint[] = [
  [0, 0],
  [6, 4],
  [12, 0],
  [6, -4],
];

/** The lines of each sign, and how far behind the tip its circle lies. */
const signs: Readonly<
  Record<
    Cardinality,
    { readonly lines: readonly (readonly MarkerPoint[])[]; readonly circle?: number }
  >
> = {
  only_one: { lines: [bar(6), bar(10)] },
  zero_or_one: { lines: [bar(6)], circle: 13.5 },
  one_or_more: { lines: [foot, bar(13.5)] },
  zero_or_more: { lines: [foot], circle: 14 },
  md_parent: { lines: [diamond] },
};

/** How many there are at an end whose tip is at (x, y); (dx, dy) is the direction into the table there, of length 1. */
export function drawCrowsFoot(
  cardinality: Cardinality,
  x: number,
  y: number,
  dx: number,
  dy: number,
): string {
  const { lines, circle } = signs[cardinality];
  const d = lines.map((points) => markerLine(x, y, dx, dy, points)).join('');
  if (cardinality === 'md_parent') return markerPath(`${d}Z`, ground);
  if (circle === undefined) return markerPath(d);
  const middle = `cx="${svgNum(x - dx * circle)}" cy="${svgNum(y - dy * circle)}"`;
  return `${markerPath(d)}<circle class="dravik-marker" ${middle} r="${circleRadius}"${ground}/>`;
}
