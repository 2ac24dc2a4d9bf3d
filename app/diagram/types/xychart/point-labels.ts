import type { LabelLayout } from '../../kit/drawing/label-types';
import type { Box } from '../../layout/records';
import { segmentEntry } from '../../layout/segment-entry';
import type { Line, PlotArea, PointLabel } from './series';

const gapAbove = 6;
const gapBeside = 10;
/** How much further from its point a label may stand where lines would run through it. */
const detours = [0, 8, 16, 24, 32, 40, 48];
/** Looking for a free place compares every label with all lines. */
const mostPlacedLabels = 300;

interface PlacedLabel extends Readonly<Box> {
  readonly label: LabelLayout;
}

/** Finds places for the labels of all points where they cover no line and no other label, if there are any. */
export function placePointLabels(lines: readonly Line[], area: PlotArea): readonly PlacedLabel[] {
  const labels = lines.flatMap((line) => line.labels);
  const placed: PlacedLabel[] = [];
  const isFree = (box: Readonly<Box>) =>
    !placed.some(
      (other) =>
        Math.abs(other.x - box.x) < (other.w + box.w) / 2 &&
        Math.abs(other.y - box.y) < (other.h + box.h) / 2,
    ) &&
    !lines.some(({ pieces }) =>
      pieces.some((points) =>
        points.some((to, index) => {
          const from = points[index - 1];
          return from !== undefined && segmentEntry(box, from, to) !== Infinity;
        }),
      ),
    );
  for (const pointLabel of labels) {
    const spots = spotsFor(pointLabel, area);
    const free = labels.length <= mostPlacedLabels ? spots.find(isFree) : undefined;
    const spot = free ?? spots[0];
    if (spot) placed.push({ ...spot, label: pointLabel.label });
  }
  return placed;
}

/** Where a label may stand, the usual place first. */
function spotsFor({ x, y, label }: PointLabel, area: PlotArea): readonly Readonly<Box>[] {
  const { width: w, height: h } = label;
  if (area.isHorizontal) return [{ x: x + gapBeside + w / 2, y, w, h }];
  const right = area.left + area.width - w / 2;
  const middle = Math.max(area.left + w / 2, Math.min(x, right));
  const distance = gapAbove + h / 2;
  const spots = detours.flatMap((detour) =>
    [-1, 1].map((side) => ({ x: middle, y: y + side * (distance + detour), w, h })),
  );
  const isOverPlot = (spot: Readonly<Box>) =>
    spot.y - h / 2 >= area.top && spot.y + h / 2 <= area.top + area.height;
  return spots.filter((spot, index) => index === 0 || isOverPlot(spot));
}
