import { contrastInk, fillOf } from '../engine/colours';
import { svgNum } from '../engine/svg-text';
import { flattenPath, pathTokens } from './path-points';
import type { Point } from './route-points';
import { segmentEntry } from './segment-entry';

/** An edge that runs along a border within this distance doesn't enter the group. */
const borderWidth = 0.5;
/** So many straight pieces look like a curve. */
const smoothPieces = 32;

type Bounds = readonly [left: number, top: number, right: number, bottom: number];

/** The filled part of a group: edges inside it take an ink that reads on its fill. */
export interface FilledBox {
  readonly box: Bounds;
  /** The `style` attribute of the fill, as `compileStyles` writes it. */
  readonly shape: string;
}

/**
 * Whether an edge comes over one of the groups. `points` are further places of it (x, y, x, y, …), such as the tips of its
 * markers; `tokens` spare the reading of `d`.
 */
export function entersGroup(
  d: string,
  points: readonly number[],
  groups: readonly FilledBox[],
  tokens?: readonly number[],
): boolean {
  if (groups.length === 0) return false;
  const lines = flattenPath(tokens ?? pathTokens(d));
  const tips = pairs(points);
  const bounds = boundsOf([...lines.flat(), ...tips]);
  return groups.some(({ box: [left, top, right, bottom] }) => {
    const inside: Bounds = [
      left + borderWidth,
      top + borderWidth,
      right - borderWidth,
      bottom - borderWidth,
    ];
    return (
      meets(bounds, inside) &&
      (lines.some((line) => lineEnters(line, inside)) || tips.some((tip) => isWithin(tip, inside)))
    );
  });
}

/** The innermost filled group at a place. `groups` are in the order in which they are drawn. */
export const groupAt = (point: Point, groups: readonly FilledBox[]): FilledBox | undefined =>
  groups.findLast(({ box }) => isWithin(point, box));

/** A part of an edge, in the ink that reads on the filled group under it; in its usual one where there is none. */
export interface InkedStretch {
  readonly d: string;
  readonly ink: string | undefined;
  /** How far along the edge it begins. */
  readonly start: number;
}

/**
 * Cuts an edge where it comes over a ground that needs another ink. `isUnclear` tells that it also comes over a fill on which
 * no ink is known to read.
 */
export function inksAlong(
  tokens: readonly number[],
  groups: readonly FilledBox[],
): { readonly stretches: readonly InkedStretch[]; readonly isUnclear: boolean } {
  const lines = flattenPath(tokens, smoothPieces);
  const stretches: { d: string; ink: string | undefined; start: number }[] = [];
  let isUnclear = false;
  let length = 0;
  for (const [from, to] of lines.flatMap((line) => cutAtBorders(line, groups))) {
    const group = groupAt({ x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 }, groups);
    const ink = group && contrastInk(group.shape);
    isUnclear ||= group !== undefined && ink === undefined;
    let stretch = stretches.at(-1);
    if (!stretch || ink !== stretch.ink) {
      stretch = { d: `M${svgNum(from.x)},${svgNum(from.y)}`, ink, start: length };
      stretches.push(stretch);
    }
    stretch.d += `L${svgNum(to.x)},${svgNum(to.y)}`;
    length += Math.hypot(to.x - from.x, to.y - from.y);
  }
  return { stretches, isUnclear };
}

/** The pieces of a line, each on one side of every border. */
function cutAtBorders(line: readonly Point[], groups: readonly FilledBox[]): [Point, Point][] {
  return line.slice(1).flatMap((to, at) => {
    const from = line[at] ?? to;
    const [dx, dy] = [to.x - from.x, to.y - from.y];
    const cuts = groups
      .flatMap(({ box: [left, top, right, bottom] }) => [
        (left - from.x) / dx,
        (right - from.x) / dx,
        (top - from.y) / dy,
        (bottom - from.y) / dy,
      ])
      .filter((share) => share > 0 && share < 1)
      .toSorted((one, other) => one - other);
    const points = cuts.map((share) => ({ x: from.x + dx * share, y: from.y + dy * share }));
    return [...points, to].map((end, index): [Point, Point] => [points[index - 1] ?? from, end]);
  });
}

/** Markers filled with the background take the fill of the group around them. */
export function recolorMarkers(markers: string, group: FilledBox): string {
  const fill = fillOf(group.shape)?.trim();
  return fill ? markers.replaceAll('fill="var(--_bg)"', () => `fill="${fill}"`) : markers;
}

function pairs(values: readonly number[]): Point[] {
  const points: Point[] = [];
  for (let at = 0; at + 1 < values.length; at += 2) {
    points.push({ x: values[at] ?? 0, y: values[at + 1] ?? 0 });
  }
  return points;
}

function boundsOf(points: readonly Point[]): Bounds {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const { x, y } of points) {
    left = Math.min(left, x);
    right = Math.max(right, x);
    top = Math.min(top, y);
    bottom = Math.max(bottom, y);
  }
  return [left, top, right, bottom];
}

const meets = (one: Bounds, other: Bounds) =>
  one[0] <= other[2] && other[0] <= one[2] && one[1] <= other[3] && other[1] <= one[3];

const isWithin = ({ x, y }: Point, [left, top, right, bottom]: Bounds) =>
  left < x && x < right && top < y && y < bottom;

function lineEnters(line: readonly Point[], [left, top, right, bottom]: Bounds): boolean {
  const box = { x: (left + right) / 2, y: (top + bottom) / 2, w: right - left, h: bottom - top };
  return line.some((from, at) => {
    const to = line[at + 1];
    return to !== undefined && segmentEntry(box, from, to) <= 1;
  });
}
