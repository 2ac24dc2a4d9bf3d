import type { DiagramConfig } from '../../engine/config';
import { measurerOf } from '../../engine/measuring';
import { seriesInkAttr } from '../../engine/palette';
import { escapeSourceText, svgNum } from '../../engine/svg-text';
import type { Drawing, RenderOptions } from '../../engine/type-module';
import { drawBox } from '../../kit/drawing/box-drawing';
import { layoutTitle } from '../../kit/drawing/diagram-titles';
import { frameDrawing, layer } from '../../kit/drawing/drawing-frame';
import { drawLabel } from '../../kit/drawing/label-drawing';
import {
  labelWrapWidth,
  pickAutoDirection,
  pickNarrowLayout,
} from '../../kit/drawing/responsive-fitting';
import { roundedCornersStyle } from '../../kit/drawing/style-attributes';
import { wrapSvgDocument } from '../../kit/drawing/svg-document';
import { seriesColor } from '../../kit/drawing/theme-variables';
import type { Point } from '../../layout/route-points';
import { drawCommit } from './draw-commits';
import { DrawnArea } from './drawn-area';
import { routeEdges, type GitEdge } from './edges';
import { branchLabelSize, commitLabelSize, layoutGitGraph, readSettings } from './lanes';
import type { GitDirection, GitGraphModel } from './model';
import type { GitLayout, Lane } from './records';

const titleGap = 16;
/** How far a lane's line leads beyond its commits. */
const laneEnd = 20;
const branchPadding = { x: 8, y: 2 };

/** Draws the history from left to right; in a narrow place from top to bottom, when that makes it narrower. */
export function drawGitGraph(
  model: GitGraphModel,
  config: DiagramConfig,
  options: RenderOptions,
): Drawing {
  const { fontSize = 16, padding = 8 } = options;
  const measurer = measurerOf(options);
  const settings = readSettings(config);
  const build = (direction: GitDirection, isCompact: boolean): Drawing => {
    const layout = layoutGitGraph(model, settings, direction, measurer, fontSize, isCompact);
    const area = new DrawnArea(direction);
    const branches = settings.showBranches
      ? layout.lanes.map((lane, index) => drawLane(lane, index, layout, area)).join('')
      : '';
    const edges = routeEdges(layout).map((edge) => drawEdge(edge, area));
    const commits = layout.commits.map((placed) =>
      drawCommit(placed, layout.lanes[placed.lane]?.offset ?? 0, settings, area),
    );
    const { left, top, width: contentWidth, height: contentHeight } = area.bounds;

    const title = layoutTitle(model.title, measurer, fontSize, labelWrapWidth(options));
    const frame = frameDrawing(title, titleGap, padding, contentWidth, contentHeight);
    const { width, height, dx, dy } = frame;
    const place = ` transform="translate(${svgNum(dx - left)},${svgNum(dy - top)})"`;
    const content =
      layer('dravik-branches', branches, ` fill="none" font-size="${branchLabelSize(fontSize)}"`) +
      layer(
        'dravik-edges',
        edges.join(''),
        ' fill="none" stroke-width="2" stroke-linecap="round"',
      ) +
      layer(
        'dravik-commits',
        commits.join(''),
        ` font-size="${commitLabelSize(fontSize, isCompact)}" fill="var(--_m)"`,
      );
    const body = frame.title + (content && `<g${place}>${content}</g>`);
    const svg = wrapSvgDocument('gitGraph', width, height, fontSize, options, model, body);
    return { svg, width, height, links: [] };
  };
  const { direction } = model;
  const buildUpright = (upright: GitDirection) =>
    pickNarrowLayout(options, (isCompact) => build(upright, isCompact));
  return direction === 'LR'
    ? pickAutoDirection(options, (isNarrow) => (isNarrow ? buildUpright('TB') : build('LR', false)))
    : buildUpright(direction);
}

function drawLane(lane: Lane, index: number, { length }: GitLayout, area: DrawnArea): string {
  const start = area.place(-laneEnd, lane.offset);
  const end = area.place(length + laneEnd, lane.offset);
  area.cover(start, end);
  const line =
    `<path class="dravik-lane" d="M${pointText(start)}L${pointText(end)}" stroke="${seriesColor(index)}"` +
    ` stroke-dasharray="2 4"/>`;
  return (
    `<g class="dravik-branch" data-id="${escapeSourceText(lane.name)}">` +
    `${line}${drawBranchLabel(lane, index, start, area)}</g>`
  );
}

/** The name of a branch stands right before its line. */
function drawBranchLabel({ label }: Lane, index: number, { x, y }: Point, area: DrawnArea): string {
  if (label.height === 0) return '';
  const width = label.width + 2 * branchPadding.x;
  const height = label.height + 2 * branchPadding.y;
  const left = area.direction === 'LR' ? x - width : x - width / 2;
  const top = { LR: y - height / 2, TB: y - height, BT: y }[area.direction];
  area.coverBox(left, top, width, height);
  const ink = seriesInkAttr(index) || ' fill="var(--_bg)"';
  return (
    drawBox(left, top, width, height, ` fill="${seriesColor(index)}"${roundedCornersStyle}`) +
    drawLabel(label, left + width / 2, top + height / 2, ` class="dravik-label"${ink}`)
  );
}

const pointText = ({ x, y }: Point) => `${svgNum(x)},${svgNum(y)}`;

function drawEdge({ from, steps, kind, lane }: GitEdge, area: DrawnArea): string {
  const path = steps.map((step) => {
    const points = step.map((spot) => pointText(area.place(...spot)));
    return (points.length > 1 ? 'C' : 'L') + points.join(' ');
  });
  const d = `M${pointText(area.place(...from))}${path.join('')}`;
  const classes = `dravik-edge${kind === 'plain' ? '' : ` dravik-edge-${kind}`}`;
  const dashes = kind === 'cherry-pick' ? ' stroke-dasharray="4 3"' : '';
  return `<path class="${classes}" d="${d}" stroke="${seriesColor(lane)}"${dashes}/>`;
}
