import { configSection, type DiagramConfig } from '../../engine/config';
import { labelInkAttr } from '../../engine/colours';
import { measurerOf } from '../../engine/measuring';
import type { Drawing, IconHook, RenderOptions } from '../../engine/type-module';
import { nodePaint } from '../../kit/drawing/box-drawing';
import { layoutTitle } from '../../kit/drawing/diagram-titles';
import { frameDrawing, layer } from '../../kit/drawing/drawing-frame';
import { drawLabel } from '../../kit/drawing/label-drawing';
import { rememberLabels, type LabelMaker } from '../../kit/drawing/remembered-labels';
import {
  labelWrapWidth,
  pickNarrowLayout,
  unwrappedWidth,
} from '../../kit/drawing/responsive-fitting';
import { wrapSvgDocument } from '../../kit/drawing/svg-document';
import { numberUpTo } from '../../kit/keeping/type-settings';
import { drawArrowEdge } from '../../kit/shapes/edge-element';
import { drawEdgeLabel } from '../../kit/shapes/edge-label';
import { newGraphLayers, stackGraphLayers, type GraphLayers } from '../../kit/shapes/graph-layers';
import type { RouteXs } from '../../kit/shapes/group-titles';
import { authorClasses, nodeElement } from '../../kit/shapes/node-element';
import { drawShape } from '../../kit/shapes/shape-catalogue';
import { drawTitledGroup, filledBoxesOf } from '../../kit/shapes/titled-group';
import { DrawingBounds } from '../../layout/drawing-bounds';
import { arrowInset } from '../../layout/markers';
import { newCompoundNode, type MarkedPath } from '../../layout/records';
import { markedLine } from '../../layout/rounded-line';
import { blockArrowPolygon } from './block-arrow';
import { makeCells, type GridCell } from './cells';
import { arrange, makeRoutes } from './edges';
import { piecesOf } from './labels';
import type { EdgeRoute, Piece } from './records';
import { loopCircle, loopEdgePath } from './loops';
import type { BlockModel } from './model';

const titleGap = 12;
const cornerRadius = 8;
/** Brings a container's title 8 px off its border. */
const titlePadding = 14;

/** Draws a block diagram; in a narrow place with narrower labels and less between them. */
export function renderBlockDiagram(
  model: BlockModel,
  config: DiagramConfig,
  options: RenderOptions,
): Drawing {
  const labels = rememberLabels(measurerOf(options));
  const gap = numberUpTo(configSection(config, 'block').get('padding'), 12, 0, 200);
  return pickNarrowLayout(options, (narrow) =>
    draw(model, options, labels, narrow ? Math.min(gap, 6) : gap, narrow),
  );
}

function draw(
  model: BlockModel,
  options: RenderOptions,
  labels: LabelMaker,
  gap: number,
  narrow: boolean,
): Drawing {
  const { fontSize = 16, padding = 8, icons } = options;
  const labelSize = Math.round(fontSize * 0.875);
  const titleWidth = narrow ? labelWrapWidth(options) : unwrappedWidth;
  const labelWidth = narrow ? 80 : 200;
  const cells = makeCells(model, { labels, fontSize, gap, labelWidth, titleWidth });
  const routes = makeRoutes(model, cells, labels, labelSize, narrow ? 100 : 200);
  arrange(cells, routes, { gap, narrow }, labelSize);

  const bounds = extentOf(cells, routes);
  const title = layoutTitle(model.title, measurerOf(options), fontSize, titleWidth);
  const frame = frameDrawing(title, titleGap, padding, bounds.width, bounds.height);
  moveAll(cells, routes, frame.dx - bounds.left, frame.dy - bounds.top);

  const drawn = newGraphLayers();
  drawContainers(cells, routes, drawn, icons);
  const edgeLabels = drawEdges(cells, routes, drawn, icons);
  for (const cell of cells) drawn.nodes += drawBlock(cell, labels, icons);
  // Where no room is left beside a block, a label lies on it.
  const labelsAbove = layer('dravik-edge-labels', edgeLabels, ` font-size="${labelSize}"`);
  const body = frame.title + stackGraphLayers(drawn, '') + labelsAbove;
  const { width, height } = frame;
  const svg = wrapSvgDocument('block', width, height, fontSize, options, {}, body);
  return { svg, width, height, links: [] };
}

function extentOf(cells: readonly GridCell[], routes: readonly EdgeRoute[]): DrawingBounds {
  const bounds = new DrawingBounds();
  if (cells[0]) bounds.add(cells[0]);
  for (const { from, to, points, place, label, x, y } of routes) {
    for (const point of points) bounds.add({ ...point, w: 2, h: 2 });
    if (label.width > 0) bounds.add({ x, y, w: label.width + 8, h: label.height });
    if (from === to) {
      const circle = loopCircle(from, place + 1);
      bounds.add({ x: circle.x, y: circle.y, w: 2 * circle.r + 2, h: 2 * circle.r + 2 });
    }
  }
  return bounds;
}

function moveAll(cells: readonly GridCell[], routes: readonly EdgeRoute[], dx: number, dy: number) {
  for (const cell of cells) {
    cell.x += dx;
    cell.y += dy;
    cell.drawn = { ...cell.drawn, x: cell.drawn.x + dx, y: cell.drawn.y + dy };
  }
  for (const route of routes) {
    route.points = route.points.map(({ x, y }) => ({ x: x + dx, y: y + dy }));
    route.x += dx;
    route.y += dy;
  }
}

function drawContainers(
  cells: readonly GridCell[],
  routes: readonly EdgeRoute[],
  drawn: GraphLayers,
  icons: IconHook | undefined,
): void {
  const nodes = cells.map(({ x, y, w, h, parent, style }) => ({
    // The whole diagram is no group.
    box: { ...newCompoundNode(w, h, parent), x, y, padX: titlePadding },
    style,
  }));
  const pieces = routes.flatMap(({ points }) => piecesOf(points));
  for (const [index, cell] of cells.entries()) {
    const node = nodes[index];
    if (cell.kind !== 'container' || index === 0 || !node) continue;
    const { block, label } = cell;
    const classes = authorClasses(block.classes.join(' '));
    const group = { ...node, id: block.id, label, classes };
    const top = cell.y - cell.h / 2;
    const titled = drawTitledGroup(group, nodes, crossingsAt(top, pieces), icons);
    drawn.groups += titled.group;
    drawn.titles += titled.title;
  }
}

/** Where edges cross a border that lies at that height. */
function crossingsAt(top: number, pieces: readonly Piece[]): RouteXs {
  const xs = pieces
    .filter(([{ y }, end]) => Math.min(y, end.y) <= top && Math.max(y, end.y) >= top)
    .map(([, { x }]) => x);
  return new Map([[Math.round(top), xs]]);
}

function drawBlock(cell: GridCell, labels: LabelMaker, icons: IconHook | undefined): string {
  const { kind, block, shape, directions, drawn, style, dx, dy } = cell;
  if (kind !== 'shape' && kind !== 'arrow') return '';
  const { x, y, w, h } = drawn;
  const paint = nodePaint(style.shape);
  const outline =
    kind === 'arrow'
      ? blockArrowPolygon(directions, w, h, paint)
      : drawShape(shape, w, h, paint, ` stroke="var(--_b)"${style.line}`);
  const label = drawLabel(
    widenedLabel(cell, labels),
    dx,
    dy,
    ` class="dravik-label"${labelInkAttr(style)}${style.text}`,
    icons,
  );
  const shapeClass = `dravik-shape-${kind === 'arrow' ? 'block-arrow' : shape}`;
  const classes = shapeClass + authorClasses(block.classes.join(' '));
  return nodeElement(classes, block.id, x, y, outline + label);
}

/** The label of a block that got more room than it asked for, in fewer lines if possible. */
function widenedLabel(
  { block, label, style, span, drawn, ownWidth }: GridCell,
  labels: LabelMaker,
) {
  const spare = drawn.w - ownWidth;
  return span > 1 && label.lines.length > 1 && spare > 0
    ? labels(block.label, false, label.size, label.width + spare, style.bits)
    : label;
}

/** Gives the labels of the edges. */
function drawEdges(
  cells: readonly GridCell[],
  routes: readonly EdgeRoute[],
  drawn: GraphLayers,
  icons: IconHook | undefined,
): string {
  const containers = cells.filter(({ kind }) => kind === 'container');
  const filledBoxes = filledBoxesOf(containers.map((cell) => ({ box: cell, style: cell.style })));
  let edgeLabels = '';
  for (const route of routes) {
    const { edge, label } = route;
    const { casing, edge: element } = drawArrowEdge(
      {
        id: edge.id,
        path: pathOf(route),
        startKind: edge.arrowTypeStart,
        endKind: edge.arrowTypeEnd,
        thick: edge.thickness === 'thick',
        dash: edge.pattern === 'dotted' ? '3 4' : undefined,
      },
      filledBoxes,
    );
    drawn.casings += casing;
    drawn.edges += element;
    if (label.width > 0) edgeLabels += drawEdgeLabel(edge.id, label, route.x, route.y, '', icons);
  }
  return edgeLabels;
}

function pathOf({ edge, from, to, place, points }: EdgeRoute): MarkedPath {
  const startInset = arrowInset(edge.arrowTypeStart);
  const endInset = arrowInset(edge.arrowTypeEnd);
  if (from === to) return loopEdgePath(loopCircle(from, place + 1), startInset, endInset);
  return markedLine(points, cornerRadius, startInset, endInset);
}
