import { drawBox } from '../../kit/drawing/box-drawing';
import { path } from '../../kit/drawing/svg-path';
import type { Box } from '../../layout/records';

/** Regions that reach over each other by less lie side by side. */
const tolerance = 0.5;

interface Bounds {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

/** The lines between regions, across the whole of what they divide; a box around each when they lie in no row. */
export function drawRegionDividers(regions: readonly Readonly<Box>[], around: Bounds): string {
  if (regions.length < 2) return '';
  const { left, top, right, bottom } = around;
  const columns = gapsBetween(regions.map(({ x, w }) => [x - w / 2, x + w / 2]));
  if (columns) return columns.map((x) => divider(path`M${x},${top}V${bottom}`)).join('');
  const rows = gapsBetween(regions.map(({ y, h }) => [y - h / 2, y + h / 2]));
  if (rows) return rows.map((y) => divider(path`M${left},${y}H${right}`)).join('');
  return regions
    .map(({ x, y, w, h }) => drawBox(x - w / 2, y - h / 2, w, h, ' class="dravik-divider" rx="10"'))
    .join('');
}

const divider = (d: string) => `<path class="dravik-divider" d="${d}"/>`;

/** The middles between spans that follow each other; nothing when two of them overlap. */
function gapsBetween(spans: readonly (readonly [from: number, to: number])[]) {
  const sorted = spans.toSorted(([one], [other]) => one - other);
  const gaps: number[] = [];
  for (const [at, [from]] of sorted.entries()) {
    const before = sorted[at - 1];
    if (!before) continue;
    if (before[1] > from + tolerance) return undefined;
    gaps.push((before[1] + from) / 2);
  }
  return gaps;
}
