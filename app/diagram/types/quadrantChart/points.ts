import { compileStyles } from '../../kit/drawing/style-compiler';
import type { Box } from '../../layout/records';
import type { PointStyle, QuadrantModel, QuadrantPoint } from './model';
import type { QuadrantSettings } from './settings';

const largestRadius = 2000;
const widestStroke = 400;

export interface PlacedPoint {
  readonly point: QuadrantPoint;
  readonly x: number;
  readonly y: number;
  readonly radius: number;
  /** How far it is painted from its middle. */
  readonly reach: number;
  readonly hasStroke: boolean;
  /** The author's style as an attribute. */
  readonly style: string;
}

/** The points that lie in the chart, painted as they or their classes say. */
export function placePoints(
  { points, classes }: QuadrantModel,
  { pointRadius }: QuadrantSettings,
  plot: Readonly<Box>,
): readonly PlacedPoint[] {
  return points.map((point) => {
    const style: PointStyle = { ...classes.get(point.className), ...point };
    const radius = Math.min(style.radius ?? pointRadius, largestRadius);
    const strokeWidth = Math.min(Number.parseFloat(style.strokeWidth ?? '0'), widestStroke);
    return {
      point,
      x: plot.x + (point.x - 0.5) * plot.w,
      y: plot.y + (0.5 - point.y) * plot.h,
      radius,
      reach: radius + strokeWidth / 2,
      hasStroke: style.strokeWidth !== undefined,
      style: compileStyles(declarationsOf(style)).shape,
    };
  });
}

/** A stroke is drawn only where it has a width. */
function declarationsOf({ color, strokeColor, strokeWidth }: PointStyle): readonly string[] {
  const fill = color === undefined ? [] : [`fill:${withSign(color)}`];
  if (strokeWidth === undefined) return fill;
  const stroke = strokeColor === undefined ? [] : [`stroke:${withSign(strokeColor)}`];
  return [...fill, ...stroke, `stroke-width:${strokeWidth}`];
}

const withSign = (colour: string) => (colour.startsWith('#') ? colour : `#${colour}`);
