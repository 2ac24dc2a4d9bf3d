import { configSection, type DiagramConfig } from '../../engine/config';
import { measurerOf } from '../../engine/measuring';
import type { DiagramLink, Drawing, RenderOptions } from '../../engine/type-module';
import { layoutTitle } from '../../kit/drawing/diagram-titles';
import { frameDrawing, layer } from '../../kit/drawing/drawing-frame';
import { drawLabel } from '../../kit/drawing/label-drawing';
import { rememberLabels } from '../../kit/drawing/remembered-labels';
import {
  labelWrapWidth,
  pickAutoDirection,
  pickNarrowLayout,
  unwrappedWidth,
} from '../../kit/drawing/responsive-fitting';
import { wrapSvgDocument } from '../../kit/drawing/svg-document';
import { edgeElement, edgesLayerAttrs } from '../../kit/shapes/edge-element';
import { drawEdgeLabel } from '../../kit/shapes/edge-label';
import { foldedNote } from '../../kit/shapes/folded-note';
import { indexRouteXs, type RouteXs } from '../../kit/shapes/group-titles';
import { authorClasses, nodeElement } from '../../kit/shapes/node-element';
import { drawTitledGroup, outerFirst } from '../../kit/shapes/titled-group';
import { compoundLayout, translateLayout } from '../../layout/compound-layout';
import { edgePath } from '../../layout/edge-path';
import {
  isHorizontalDir,
  normalizeDirection,
  type CompoundEdge,
  type CompoundNode,
  type Direction,
  type LayoutOptions,
  type MarkedPath,
} from '../../layout/records';
import { DrawingBounds } from '../../layout/drawing-bounds';
import { drawClassBox } from './class-box';
import { toClassGraph, type ClassGraph, type ClassGraphEdge } from './layout-model';
import type { ClassModel } from './model';
import { layOutApart, packParts } from './packing';
import { arrangeEnds } from './relation-ends';
import { drawRelationMarker, markerInset } from './relation-markers';
import { SelfRelations } from './self-relations';
import {
  buildSettings,
  measureEdges,
  measureNodes,
  spacing,
  textSize,
  type BuildSettings,
  type EdgeDrawing,
  type NodeDrawing,
} from './sizes';

const titleGap = 12;
const noteFold = 8;
const worthTurning = 0.85;

/** Draws a class diagram; in a narrow place closer together, with its unconnected parts in rows, or in another direction. */
export function renderClassDiagram(
  model: ClassModel,
  config: DiagramConfig,
  options: RenderOptions,
): Drawing {
  const section = configSection(config, 'class');
  const labels = rememberLabels(measurerOf(options));
  const graph = toClassGraph(model, section.get('hierarchicalNamespaces') !== false);
  const own = normalizeDirection(model.direction);
  const build = (direction: Direction) =>
    pickNarrowLayout(options, (compact) =>
      draw(model, graph, buildSettings(section, options, labels, direction, compact)),
    );
  if (isHorizontalDir(own)) {
    return pickAutoDirection(options, (isTurned) => build(isTurned ? 'TB' : own));
  }
  // A long row of classes reads better as a column, but nobody wants to see a diagram turned for a few pixels.
  const upright = build(own);
  const fitted = pickAutoDirection(options, (isTurned) => (isTurned ? build('LR') : upright));
  return fitted.width < worthTurning * upright.width ? fitted : upright;
}

function draw(model: ClassModel, graph: ClassGraph, settings: BuildSettings): Drawing {
  const { options, fontSize, smallSize, compact } = settings;
  const { padding = 8, icons } = options;
  const nodes = measureNodes(graph, model, settings);
  const edges = measureEdges(graph.edges, nodes, settings);
  const loops = new SelfRelations(edges, nodes);
  const { texts, bounds } = layOut(nodes, edges, loops, settings);

  const titleWidth = compact ? labelWrapWidth(options) : unwrappedWidth;
  const title = layoutTitle(model.title, settings.measurer, fontSize, titleWidth);
  const frame = frameDrawing(title, titleGap, padding, bounds.width, bounds.height);
  const lines = edges.map(({ box }) => box);
  const [dx, dy] = [frame.dx - bounds.left, frame.dy - bounds.top];
  translateLayout(
    nodes.map(({ box }) => box),
    lines,
    dx,
    dy,
  );
  const routeXs: RouteXs = new Map();
  for (const { route } of lines) indexRouteXs(routeXs, route);

  const links: DiagramLink[] = [];
  const drawn = { groups: '', titles: '', edges: '', labels: '', texts: '', nodes: '' };
  for (const drawing of outerFirst(nodes)) {
    if (drawing.node.kind !== 'namespace') continue;
    const group = { ...drawing, id: drawing.node.id, classes: ' dravik-namespace' };
    const { group: element, title: ownTitle } = drawTitledGroup(group, nodes, routeXs, icons);
    drawn.groups += element;
    drawn.titles += ownTitle;
  }
  for (const drawing of nodes) drawn.nodes += drawNode(drawing, settings, links);
  for (const drawing of edges) {
    const { edge, label, box } = drawing;
    drawn.edges += drawRelation(edge, loops.pathOf(drawing) ?? pathBetween(drawing));
    if (label.width > 0) {
      drawn.labels += drawEdgeLabel(edge.id, label, box.labelX, box.labelY, '', icons);
    }
  }
  for (const { label, x, y } of texts) {
    drawn.texts += drawLabel(label, x + dx, y + dy, ' class="dravik-cardinality"', icons);
  }

  const body =
    frame.title +
    layer('dravik-clusters', drawn.groups) +
    layer('dravik-edges', drawn.edges, edgesLayerAttrs) +
    layer('dravik-cluster-titles', drawn.titles) +
    layer('dravik-edge-labels', drawn.labels, ` font-size="${textSize(settings)}"`) +
    layer('dravik-cardinalities', drawn.texts, ` font-size="${smallSize}" fill="var(--_m)"`) +
    `<g class="dravik-nodes">${drawn.nodes}</g>`;
  const svg = wrapSvgDocument('class', frame.width, frame.height, fontSize, options, model, body);
  return { svg, width: frame.width, height: frame.height, links };
}

/** Places everything and returns the texts beside the ends of relations, and what the drawing takes up. */
function layOut(
  nodes: readonly NodeDrawing[],
  edges: readonly EdgeDrawing[],
  loops: SelfRelations,
  { section, options, direction, compact, smallLine }: BuildSettings,
) {
  const boxes = nodes.map(({ box }) => box);
  const lines = edges.map(({ box }) => box);
  const textRoom = edges.map(({ start, end }) => start.h + end.h);
  const mostRoom = textRoom.reduce((most, room) => Math.max(most, room), 0);
  const nodeSep = spacing(section, 'nodeSpacing', 40) * (compact ? 0.5 : 1);
  const rankSep = spacing(section, 'rankSpacing', mostRoom > 0 ? 72 : 56);
  const layoutOptions: LayoutOptions = {
    nodeSep,
    edgeSep: 16,
    // Upright, formulas beside ends need more than the usual room; sideways, ranks take up the width.
    rankSep: isHorizontalDir(direction)
      ? rankSep * (compact ? 0.75 : 1)
      : rankSep + Math.max(0, mostRoom - 2 * smallLine),
    portSep: 20,
    apart: true,
  };
  const place = (some: readonly CompoundNode[], between: readonly CompoundEdge[]) =>
    compoundLayout(some, between, direction, layoutOptions);
  if (compact) layOutApart(boxes, lines, nodeSep, place);
  else place(boxes, lines);
  const texts = [...arrangeEnds(edges, nodes, smallLine), ...loops.placeTexts()];
  // From here on only what is drawn counts.
  for (const { box, w } of nodes) if (!box.isGroup) box.w = w;

  const boundsOfAll = () => {
    const bounds = new DrawingBounds();
    for (const box of [...boxes, ...texts]) bounds.add(box);
    for (const line of lines) bounds.addEdge(line);
    return bounds;
  };
  const bounds = boundsOfAll();
  const { maxWidth = 0, padding = 8 } = options;
  if (maxWidth <= 0 || bounds.width + 2 * padding <= maxWidth) return { texts, bounds };
  packParts(boxes, lines, texts, Math.max(1, maxWidth - 2 * padding), nodeSep);
  return { texts, bounds: boundsOfAll() };
}

function drawNode(drawing: NodeDrawing, settings: BuildSettings, links: DiagramLink[]): string {
  const { node, style, classBox, label, box, w, h } = drawing;
  const { options } = settings;
  const { id, kind, record } = node;
  if (kind === 'namespace') return '';
  if (classBox && record) {
    const classes = `dravik-class${authorClasses(record.cssClasses.join(' '))}`;
    const content = drawClassBox(classBox, w, record, style, settings, links, options);
    return nodeElement(classes, id, box.x, box.y, content);
  }
  const attrs = ` class="dravik-label" font-size="${textSize(settings)}"`;
  const text = drawLabel(label, 0, 0, attrs, options.icons);
  const line = ' stroke="var(--_b)"';
  const sheet = kind === 'note' ? foldedNote(w, h, noteFold, ` fill="var(--_a)"${line}`, line) : '';
  return nodeElement(`dravik-${kind}`, id, box.x, box.y, sheet + text);
}

const pathBetween = ({ edge, box }: EdgeDrawing): MarkedPath =>
  edgePath(box.route, undefined, markerInset(edge.startKind), markerInset(edge.endKind));

function drawRelation(edge: ClassGraphEdge, line: MarkedPath): string {
  const { id, startKind, endKind, dash, isNote } = edge;
  const { d, sx, sy, sdx, sdy, ex, ey, edx, edy } = line;
  const ink = 'var(--_l)';
  const markers =
    drawRelationMarker(startKind, sx, sy, sdx, sdy, ink) +
    drawRelationMarker(endKind, ex, ey, edx, edy, ink);
  const classes = isNote ? ' dravik-note-edge' : ' dravik-relation';
  return edgeElement({ classes, id, d, markers, dash });
}
