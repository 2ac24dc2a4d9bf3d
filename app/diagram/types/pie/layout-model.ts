import type { TextMeasurer } from '../../engine/text-style';
import { layoutLabel } from '../../kit/drawing/label-layout';
import { layoutLegend, type Legend } from '../../kit/drawing/legend';
import { unwrappedWidth } from '../../kit/drawing/responsive-fitting';
import type { Point } from '../../layout/route-points';
import type { PieModel } from './model';

/** Slices below this share are not drawn; their place stays empty. */
const leastShare = 0.01;

/** The ring around the pie for labels that find no room in their slice, and where in it they stand. */
const ring = 28;
const outsideDistance = 14;
const insideMargin = 6;
const outsideGap = 2;
const slideStep = 2;
const mostSlideSteps = 360;

/** Between the pie and a legend beside it, above it or below it. */
const besideGap = 32;
const aboveGap = 20;

export interface PieSettings {
  /** How far out inside labels stand, as a share of the radius. */
  readonly textPosition: number;
  /** The inner radius as a share of the outer one; 0 draws a full pie. */
  readonly donutHole: number;
  readonly legendPosition: string;
}

export interface PieSlice {
  /** Counts all sections, so that each keeps its colour. */
  readonly index: number;
  readonly name: string;
  /** Clockwise from 12 o'clock, in radians. */
  readonly start: number;
  readonly end: number;
  readonly percentage: string;
  /** Where the percentage stands, from the middle of the pie. */
  readonly label: Point;
  readonly isOutside: boolean;
}

/** Places and sizes without title and margins. */
export interface PieLayout {
  readonly width: number;
  readonly height: number;
  readonly radius: number;
  readonly centre: Point;
  readonly slices: readonly PieSlice[];
  readonly labelSize: number;
  readonly legend: Legend;
  /** Its left top corner. */
  readonly legendPlace: Point;
}

export const pointAt = (angle: number, radius: number): Point => ({
  x: Math.sin(angle) * radius,
  y: -Math.cos(angle) * radius,
});

export function layoutPie(
  model: PieModel,
  { textPosition, legendPosition }: PieSettings,
  diameter: number,
  measurer: TextMeasurer,
  fontSize: number,
  leastWidth: number,
): PieLayout {
  const radius = diameter / 2;
  const labelSize = Math.round(fontSize * 0.875);
  const slices = layoutSlices(model, radius, textPosition, measurer, labelSize);
  const box = diameter + (slices.some(({ isOutside }) => isOutside) ? 2 * ring : 0);
  const entries = Array.from(model.sections, ([name, value]) => {
    const text = model.showData ? `${name} [${value}]` : name;
    return { name, label: layoutLabel(text, false, measurer, labelSize, unwrappedWidth) };
  });
  const legend = layoutLegend(entries);
  const { width, height, pie, corner } = arrange(legendPosition, box, legend, leastWidth);
  return {
    width,
    height,
    radius,
    centre: pie,
    slices,
    labelSize,
    legend,
    legendPlace: corner,
  };
}

/** Places the pie's box and the legend: the middle of the one, the corner of the other, and the room they take. */
function arrange(
  position: string,
  box: number,
  legend: { readonly width: number; readonly height: number },
  leastWidth: number,
) {
  const half = box / 2;
  const hasLegend = legend.height > 0;
  if (position === 'left' || position === 'right') {
    const room = hasLegend ? legend.width + besideGap : 0;
    const height = Math.max(box, legend.height);
    const isLeft = position === 'left';
    return {
      width: Math.max(box + room, leastWidth),
      height,
      pie: { x: isLeft ? room + half : half, y: height / 2 },
      corner: { x: isLeft ? 0 : box + besideGap, y: (height - legend.height) / 2 },
    };
  }
  const isTop = position === 'top';
  const room = hasLegend && (isTop || position === 'bottom') ? legend.height + aboveGap : 0;
  const width = Math.max(box, room && legend.width, leastWidth);
  const pie = { x: width / 2, y: isTop ? room + half : half };
  const legendY = position === 'center' ? half - legend.height / 2 : isTop ? 0 : box + aboveGap;
  return {
    width,
    height: box + room,
    pie,
    corner: { x: (width - legend.width) / 2, y: legendY },
  };
}

function layoutSlices(
  { sections }: PieModel,
  radius: number,
  textPosition: number,
  measurer: TextMeasurer,
  labelSize: number,
): readonly PieSlice[] {
  const total = Array.from(sections.values()).reduce((sum, value) => sum + value, 0);
  const slices: PieSlice[] = [];
  const placeOutside = outsidePlaces(radius + outsideDistance, labelSize);
  let start = 0;
  for (const [index, [name, value]] of [...sections].entries()) {
    const share = value / total || 0;
    const end = start + share * 2 * Math.PI;
    if (share >= leastShare) {
      const percentage = `${Math.round(share * 100)}%`;
      const textWidth = measurer.width(percentage, labelSize, 0);
      const room = 2 * radius * textPosition * Math.sin(share * Math.PI);
      const isOutside = share < 0.5 && room < textWidth + insideMargin;
      const middle = (start + end) / 2;
      const label = isOutside
        ? placeOutside(middle, textWidth)
        : pointAt(middle, radius * textPosition);
      slices.push({ index, name, start, end, percentage, label, isOutside });
    }
    start = end;
  }
  return slices;
}

/** Finds places around the pie: a label that would cover another one slides on clockwise. */
function outsidePlaces(distance: number, labelSize: number) {
  const placed: (Point & { readonly width: number })[] = [];
  return (middle: number, width: number): Point => {
    const covers = (point: Point) =>
      placed.some(
        (other) =>
          Math.abs(other.x - point.x) < (other.width + width) / 2 + outsideGap &&
          Math.abs(other.y - point.y) < labelSize + outsideGap,
      );
    let point = pointAt(middle, distance);
    for (let step = 1; step <= mostSlideSteps && covers(point); step++) {
      point = pointAt(middle + (step * slideStep) / distance, distance);
    }
    placed.push({ ...point, width });
    return point;
  };
}
