import { svgNum } from '../../engine/svg-text';
import { drawLabel } from '../../kit/drawing/label-drawing';
import { emptyLabel } from '../../kit/drawing/label-types';
import { path } from '../../kit/drawing/svg-path';
import { strokes } from '../../kit/shapes/shape-geometry';
import type { MapCanvas } from './canvas';
import type { WardleyAxes } from './model';
import type { FreeSpots } from './spots';

const usualStages = ['Genesis', 'Custom Built', 'Product', 'Commodity'];
const quarters = [1, 2, 3];
const leastStageName = 48;
const stageGap = 8;
const stageNameGap = 4;
const axisGap = 6;
const besideAxis = 16;
const annotationsGap = 10;

interface Stage {
  readonly name: string;
  /** As shares of the width. */
  readonly from: number;
  readonly to: number;
}

/** The author's boundaries count when every stage has one. */
function stagesOf({ stages, boundaries }: WardleyAxes): readonly Stage[] {
  const names = stages.length > 0 ? stages : usualStages;
  const hasAll = boundaries.length === names.length;
  const ends = names.map((_, index) =>
    hasAll ? Math.min(boundaries[index] ?? 1, 1) : (index + 1) / names.length,
  );
  return names.map((name, index) => ({ name, from: ends[index - 1] ?? 0, to: ends[index] ?? 1 }));
}

/** Draws the axes and what belongs to them; `bottom` is where annotations may begin. */
export function drawFrame(
  axes: WardleyAxes,
  showGrid: boolean,
  canvas: MapCanvas,
  spots: FreeSpots,
): { readonly svg: string; readonly bottom: number } {
  const { width, height, bounds, fonts } = canvas;
  const { labelSize, smallSize, icons } = fonts;
  const stages = stagesOf(axes);

  const nameOf = ({ name, from, to }: Stage, size: number) =>
    canvas.layout(name, size, Math.max(leastStageName, (to - from) * width - 12));
  const fits = (stage: Stage) => nameOf(stage, labelSize).width < (stage.to - stage.from) * width;
  const nameSize = stages.every(fits) ? labelSize : smallSize;

  const labels = stages.map((stage) => nameOf(stage, nameSize));
  const areTight = stages.some((stage, index) => {
    const [label, before] = [labels[index], stages[index - 1]];
    if (!label || !before) return false;
    const distance = ((stage.from + stage.to - before.from - before.to) / 2) * width;
    return (label.width + (labels[index - 1]?.width ?? 0)) / 2 + stageNameGap > distance;
  });
  // Then every second name stands below the others.
  const firstRow = labels.filter((_, index) => index % 2 === 0).map((label) => label.height);
  const secondRow = areTight ? Math.max(...firstRow) : 0;

  let lines = '';
  let names = '';
  let namesBottom = height;
  for (const [index, { from, to }] of stages.entries()) {
    const x = from * width;
    if (from > 0) {
      spots.addLine({ from: { x, y: 0 }, to: { x, y: height } });
      const paint = ' class="dravik-wardley-stage" stroke="var(--_b)" stroke-dasharray="4 4"';
      lines += strokes(path`M${x},0V${height}`, paint);
    }
    const label = labels[index] ?? emptyLabel;
    const top = height + stageGap + (index % 2) * secondRow;
    const middle = { x: ((from + to) / 2) * width, y: top + label.height / 2 };
    bounds.add({ ...middle, w: label.width, h: label.height });
    namesBottom = Math.max(namesBottom, middle.y + label.height / 2);
    const attrs = ` class="dravik-wardley-stage-label" font-size="${nameSize}" fill="var(--_m)"`;
    names += drawLabel(label, middle.x, middle.y, attrs, icons);
  }
  if (showGrid) {
    const paint = ' class="dravik-wardley-grid" stroke="var(--_b)" stroke-dasharray="2 6"';
    for (const quarter of quarters) {
      const [x, y] = [(width * quarter) / 4, (height * quarter) / 4];
      spots.addLine({ from: { x, y: 0 }, to: { x, y: height } });
      spots.addLine({ from: { x: 0, y }, to: { x: width, y } });
      lines += strokes(path`M${x},0V${height}M0,${y}H${width}`, paint);
    }
  }
  const corner = { x: 0, y: height };
  spots.addLine({ from: { x: 0, y: 0 }, to: corner });
  spots.addLine({ from: corner, to: { x: width, y: height } });
  lines += strokes(
    path`M0,0V${height}H${width}`,
    ' class="dravik-wardley-axis" stroke="var(--_l)"',
  );

  const attrs = ` class="dravik-wardley-axis-label" font-size="${labelSize}" font-weight="var(--_hw)"`;
  const evolution = canvas.layout('Evolution', undefined, undefined, true);
  const evolutionY = namesBottom + axisGap + evolution.height / 2;
  bounds.add({ x: width / 2, y: evolutionY, w: evolution.width, h: evolution.height });
  const visibility = canvas.layout('Visibility', undefined, undefined, true);
  const upright = { x: -besideAxis, y: height / 2, w: visibility.height, h: visibility.width };
  bounds.add(upright);
  spots.addBox(upright);
  const turn = ` transform="rotate(-90 ${-besideAxis} ${svgNum(height / 2)})"`;
  return {
    svg:
      `<g class="dravik-wardley-frame">${lines}</g>${names}` +
      drawLabel(evolution, width / 2, evolutionY, attrs, icons) +
      drawLabel(visibility, -besideAxis, height / 2, attrs + turn, icons),
    bottom: evolutionY + evolution.height / 2 + annotationsGap,
  };
}
