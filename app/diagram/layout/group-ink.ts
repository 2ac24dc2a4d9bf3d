import { contrastInk, fillOf } from '../engine/colours';
import { flattenPath, pathTokens } from './path-points';
import type { Point } from './route-points';
import { segmentEntry } from './segment-entry';

/** An edge that runs along a border within this distance doesn't enter the group. */
const borderWidth = 0.5;

type Bounds = readonly [left: number, top: number, right: number, bottom: number];

/** The filled part of a group: edges inside it take an ink that reads on its fill. */
export interface FilledBox {
  readonly box: Bounds;
  /** The `style` attribute of the fill, as `compileStyles` writes it. */
  readonly shape: string;
}

/**
 * The smallest filled group that holds the whole edge; '' when the edge crosses the border of one; nothing when it enters
 * none. `points` are further places of the edge (x, y, x, y, …), such as the tips of its markers; `tokens` spare the
 * reading of `d`.
 */
export function enclosingGroup(
  d: string,
  points: readonly number[],
  groups: readonly FilledBox[],
  tokens?: readonly number[],
): FilledBox | '' | undefined {
  if (groups.length === 0) return undefined;
  const lines = flattenPath(tokens ?? pathTokens(d));
  const tips = pairs(points);
  const bounds = boundsOf([...lines.flat(), ...tips]);

  let smallest: FilledBox | undefined;
  for (const group of groups) {
    const [left, top, right, bottom] = group.box;
    const inside: Bounds = [
      left + borderWidth,
      top + borderWidth,
      right - borderWidth,
      bottom - borderWidth,
    ];
    if (!meets(bounds, inside)) continue;
    const isEntered =
      lines.some((line) => lineEnters(line, inside)) || tips.some((tip) => isWithin(tip, inside));
    if (!isEntered) continue;
    if (!holds(group.box, bounds)) return '';
    if (!smallest || areaOf(group) < areaOf(smallest)) smallest = group;
  }
  return smallest;
}

/** The ink that reads on a group's fill; '' when the fill is unclear or the edge has a colour of its own. */
export const groupInk = (group: FilledBox, edgeStyle = ''): string =>
  /[";]stroke:/.test(edgeStyle) ? '' : (contrastInk(group.shape) ?? '');

/**
 * The colour for an edge inside a filled group. '' means that the edge needs a casing: it crosses a filled border, or no
 * ink can be told. Nothing when no filled group is near.
 */
export function edgeInkInGroup(
  d: string,
  points: readonly number[],
  groups: readonly FilledBox[],
  edgeStyle = '',
  tokens?: readonly number[],
): string | undefined {
  const group = enclosingGroup(d, points, groups, tokens);
  return group ? groupInk(group, edgeStyle) : group;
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

const holds = (outer: Bounds, inner: Bounds) =>
  outer[0] <= inner[0] && outer[1] <= inner[1] && inner[2] <= outer[2] && inner[3] <= outer[3];

const isWithin = ({ x, y }: Point, [left, top, right, bottom]: Bounds) =>
  left < x && x < right && top < y && y < bottom;

const areaOf = ({ box: [left, top, right, bottom] }: FilledBox) => (right - left) * (bottom - top);

function lineEnters(line: readonly Point[], [left, top, right, bottom]: Bounds): boolean {
  const box = { x: (left + right) / 2, y: (top + bottom) / 2, w: right - left, h: bottom - top };
  return line.some((from, at) => {
    const to = line[at + 1];
    return to !== undefined && segmentEntry(box, from, to) <= 1;
  });
}
