import { configSection, type DiagramConfig } from '../../engine/config';
import type { TextMeasurer } from '../../engine/text-style';
import { layoutLabel } from '../../kit/drawing/label-layout';
import type { LabelLayout } from '../../kit/drawing/label-types';
import { layoutLegend, type Legend } from '../../kit/drawing/legend';
import { unwrappedWidth } from '../../kit/drawing/responsive-fitting';
import { numberUpTo } from '../../kit/keeping/type-settings';
import { DrawingBounds } from '../../layout/drawing-bounds';
import type { Point } from '../../layout/route-points';
import type { RadarModel } from './model';

const labelGap = 6;
const legendGap = { beside: 24, below: 12 };
/** An axis that is steeper than this has its label in its middle. */
const upright = 0.01;

export interface RadarSettings {
  readonly width: number;
  readonly height: number;
  readonly marginLeft: number;
  readonly marginRight: number;
  readonly marginTop: number;
  readonly marginBottom: number;
  /** The length of the axes, and the distance of their labels, as shares of the radius. */
  readonly axisScale: number;
  readonly labelScale: number;
  /** How round the curves are, from 0 to 1. */
  readonly tension: number;
}

export function readSettings(config: DiagramConfig): RadarSettings {
  const section = configSection(config, 'radar');
  const read = (name: string, usual: number, least: number, most: number) =>
    numberUpTo(section.get(name), usual, least, most);
  return {
    width: read('width', 320, 1, 4000),
    height: read('height', 320, 1, 4000),
    marginLeft: read('marginLeft', 16, 0, 2000),
    marginRight: read('marginRight', 16, 0, 2000),
    marginTop: read('marginTop', 16, 0, 2000),
    marginBottom: read('marginBottom', 16, 0, 2000),
    axisScale: read('axisScaleFactor', 1, 0, 10),
    labelScale: read('axisLabelFactor', 1.05, 0, 10),
    tension: read('curveTension', 0.17, 0, 1),
  };
}

export interface RadarLayout {
  readonly bounds: DrawingBounds;
  readonly radius: number;
  /** Of length 1 from the middle, which is at 0. */
  readonly directions: readonly Point[];
  readonly labels: readonly {
    readonly name: string;
    readonly label: LabelLayout;
    readonly at: Point;
  }[];
  /** The corners of the curves that have a value on every axis, by their places in the model. */
  readonly curves: ReadonlyMap<number, readonly Point[]>;
  readonly labelSize: number;
  readonly legend: Legend;
  readonly legendPlace: Point;
}

/** Lays the chart out around its middle. The legend stands beside it, or below it where there is little room. */
export function layoutRadar(
  model: RadarModel,
  settings: RadarSettings,
  width: number,
  isNarrow: boolean,
  fontSize: number,
  measurer: TextMeasurer,
): RadarLayout {
  const { marginLeft, marginRight, marginTop, marginBottom } = settings;
  const height = (settings.height * width) / settings.width;
  const radius = Math.min(width, height) / 2;
  const labelSize = Math.round(0.875 * fontSize);
  const makeLabel = (text: string) => layoutLabel(text, false, measurer, labelSize, unwrappedWidth);
  const bounds = new DrawingBounds();
  bounds.add({
    x: (marginRight - marginLeft) / 2,
    y: (marginBottom - marginTop) / 2,
    w: width + marginLeft + marginRight,
    h: height + marginTop + marginBottom,
  });

  const { axes, curves } = model;
  const directions = axes.map((_, index) => {
    const angle = (2 * Math.PI * index) / axes.length;
    return { x: Math.sin(angle), y: -Math.cos(angle) };
  });
  const labels = axes.map(({ name, label: text }, index) => {
    const { x, y } = directions[index] ?? { x: 0, y: 0 };
    const label = makeLabel(text);
    const distance = radius * settings.labelScale + labelGap;
    const at = {
      x: x * distance + (Math.abs(x) > upright ? (Math.sign(x) * label.width) / 2 : 0),
      y: y * distance + (Math.abs(y) > upright ? (Math.sign(y) * label.height) / 2 : 0),
    };
    bounds.add({ ...at, w: label.width, h: label.height });
    return { name, label, at };
  });

  const legend = layoutLegend(
    model.showLegend ? curves.map(({ name, label }) => ({ name, label: makeLabel(label) })) : [],
  );
  const legendPlace = isNarrow
    ? { x: -legend.width / 2, y: bounds.bottom + legendGap.below }
    : { x: bounds.right + legendGap.beside, y: -legend.height / 2 };
  if (legend.height > 0) {
    bounds.add({
      x: legendPlace.x + legend.width / 2,
      y: legendPlace.y + legend.height / 2,
      w: legend.width,
      h: legend.height,
    });
  }
  return {
    bounds,
    radius,
    directions,
    labels,
    curves: placeCurves(model, directions, radius),
    labelSize,
    legend,
    legendPlace,
  };
}

function placeCurves(
  { axes, curves, min, max }: RadarModel,
  directions: readonly Point[],
  radius: number,
): RadarLayout['curves'] {
  const greatest =
    max ??
    curves.flatMap(({ entries }) => entries).reduce((most, value) => Math.max(most, value), 0);
  const distanceOf = (value: number) => {
    const share = (Math.max(min, Math.min(value, greatest)) - min) / (greatest - min);
    return Number.isFinite(share) ? radius * share : 0;
  };
  return new Map(
    [...curves.entries()]
      .filter(([, { entries }]) => entries.length === axes.length)
      .map(([index, { entries }]) => [
        index,
        entries.map((value, axis) => {
          const { x, y } = directions[axis] ?? { x: 0, y: 0 };
          return { x: x * distanceOf(value), y: y * distanceOf(value) };
        }),
      ]),
  );
}
