import { svgNum } from '../engine/svg-text';

/** A place on a marker: how far it lies behind the tip, and how far aside. */
export type MarkerPoint = readonly [behind: number, aside: number];

/** An open line through the points of a marker whose tip is at (x, y); (dx, dy) is the direction of travel there. */
export const markerLine = (
  x: number,
  y: number,
  dx: number,
  dy: number,
  points: readonly MarkerPoint[],
): string =>
  `M${points
    .map(
      ([behind, aside]) =>
        `${svgNum(x - dx * behind - dy * aside)},${svgNum(y - dy * behind + dx * aside)}`,
    )
    .join('L')}`;

/** Markers are found by their class when they are recoloured or drawn as halos. */
export const markerPath = (d: string, attrs = ''): string =>
  `<path class="dravik-marker" d="${d}"${attrs}/>`;
