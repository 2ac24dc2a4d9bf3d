import { labelInkAttr } from '../../engine/colours';
import { svgNum } from '../../engine/svg-text';
import type { IconHook } from '../../engine/type-module';
import { drawBox } from '../../kit/drawing/box-drawing';
import { drawLabel } from '../../kit/drawing/label-drawing';
import { groupElement } from '../../kit/shapes/node-element';
import { cssClassSuffix } from '../../kit/drawing/style-attributes';
import { isHorizontalDir, type Box, type CompoundNode, type Direction } from '../../layout/records';
import type { RendererVariant } from '../flowchart/draw';
import type { NodeDrawing } from '../flowchart/sizes';
import { layoutLanes } from './lane-layout';
import { prepareLanes } from './layout-model';

export const swimlaneVariant: RendererVariant = {
  type: 'swimlane',
  prepare: prepareLanes,
  layout: (nodes, edges, direction, options, compact) =>
    layoutLanes(nodes, edges, direction, options, compact ? 12 : 24),
  drawGroup: drawLane,
  filledPart: headerOf,
};

/** The band at the beginning of a lane; it carries the title and takes the author's fill. */
function headerOf({ x, y, w, h, padTop }: CompoundNode, direction: Direction): Box {
  return isHorizontalDir(direction)
    ? { x: x - (w - padTop) / 2, y, w: padTop, h }
    : { x, y: y - (h - padTop) / 2, w, h: padTop };
}

/** A lane in rows has its title turned, to be read from below. */
function drawLane(
  { node, label, style, box }: NodeDrawing,
  direction: Direction,
  icons: IconHook | undefined,
): string {
  const { x, y, w, h } = headerOf(box, direction);
  const [left, top] = [x - w / 2, y - h / 2];
  const attrs = ` class="dravik-cluster-label"${labelInkAttr(style, 'var(--_m)')}${style.text}`;
  const title = drawLabel(label, x, y, attrs, icons);
  const turn = isHorizontalDir(direction) && title ? `rotate(-90 ${svgNum(x)} ${svgNum(y)})` : '';
  const border = ' stroke="var(--_b)"';
  return groupElement(
    ` dravik-lane${cssClassSuffix(node.cssClasses)}`,
    node.id,
    drawBox(left, top, box.w, box.h, ` fill="none"${border}`) +
      drawBox(left, top, w, h, ` fill="var(--_a)"${border}${style.shape}`) +
      (turn ? `<g transform="${turn}">${title}</g>` : title),
  );
}
