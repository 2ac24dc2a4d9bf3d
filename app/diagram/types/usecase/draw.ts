import { hasVisibleFill } from '../../engine/colours';
import { configSection, type DataMap, type DiagramConfig } from '../../engine/config';
import { measurerOf } from '../../engine/measuring';
import type { Drawing, RenderOptions } from '../../engine/type-module';
import { groupPaint } from '../../kit/drawing/box-drawing';
import { layoutTitle } from '../../kit/drawing/diagram-titles';
import { frameDrawing, layer } from '../../kit/drawing/drawing-frame';
import { rememberLabels } from '../../kit/drawing/remembered-labels';
import {
  clampToMaxWidth,
  labelWrapWidth,
  pickAutoDirection,
  pickNarrowForm,
  unwrappedWidth,
} from '../../kit/drawing/responsive-fitting';
import { path } from '../../kit/drawing/svg-path';
import { wrapSvgDocument } from '../../kit/drawing/svg-document';
import { aboveZero, numberUpTo } from '../../kit/keeping/type-settings';
import { edgesLayerAttrs } from '../../kit/shapes/edge-element';
import { drawEdgeLabel } from '../../kit/shapes/edge-label';
import { indexRouteXs, type RouteXs } from '../../kit/shapes/group-titles';
import { endsBySide } from '../../kit/shapes/side-ends';
import { authorClasses, groupElement } from '../../kit/shapes/node-element';
import { shapePath, strokes } from '../../kit/shapes/shape-geometry';
import { drawTitle, drawTitledGroup } from '../../kit/shapes/titled-group';
import { wrapCasings } from '../../layout/casings';
import { compoundLayout, translateLayout } from '../../layout/compound-layout';
import type { DrawingBounds } from '../../layout/drawing-bounds';
import type { FilledBox } from '../../layout/group-ink';
import { boundsInRows, layOutApart } from '../../layout/packing';
import {
  isHorizontalDir,
  normalizeDirection,
  type CompoundEdge,
  type CompoundNode,
} from '../../layout/records';
import { roundedLine } from '../../layout/rounded-line';
import { toUseCaseGraph, type UseCaseGraph } from './layout-model';
import type { UseCaseModel } from './model';
import { drawNode } from './nodes';
import { spreadPorts } from './ports';
import { drawRelationship, relationshipPaths } from './relationships';
import {
  measureEdges,
  measureNodes,
  rooms,
  settleNodes,
  type BuildSettings,
  type UseCaseBox,
  type UseCaseLine,
} from './sizes';

const titleGap = 12;
/** Drawn no smaller than this, a diagram keeps its direction. */
const leastScale = 0.85;
/** A path can't follow the theme's corners. */
const packageRadius = 8;
const largestSpacing = 2000;

/** Draws a use-case diagram; in a narrow place closer together or from top to bottom, when that makes it narrower. */
export function renderUseCaseDiagram(
  model: UseCaseModel,
  config: DiagramConfig,
  options: RenderOptions,
): Drawing {
  const { fontSize = 16 } = options;
  const shared = {
    section: configSection(config, 'usecase'),
    options,
    labels: rememberLabels(measurerOf(options)),
    fontSize,
    smallSize: Math.round(fontSize * 0.875),
  };
  const graph = toUseCaseGraph(model);
  const own = normalizeDirection(model.direction);
  const build = (isTurned: boolean) =>
    pickNarrowForm(options, rooms.length, (form) => {
      const room = rooms[form] ?? rooms[0];
      return draw(model, graph, { ...shared, direction: isTurned ? 'TB' : own, room });
    });
  const inOwnDirection = build(false);
  const isReadable = leastScale * inOwnDirection.width <= (options.maxWidth ?? 0);
  if (!isHorizontalDir(own) || isReadable) return inOwnDirection;
  return pickAutoDirection(options, (isTurned) => (isTurned ? build(true) : inOwnDirection));
}

function draw(model: UseCaseModel, graph: UseCaseGraph, settings: BuildSettings): Drawing {
  const { options, fontSize, smallSize, direction, room } = settings;
  const { padding = 8, icons } = options;
  const nodes = measureNodes(graph, settings);
  const edges = measureEdges(graph, nodes, settings);
  const bounds = layOut(nodes, edges, settings);
  const titleWidth = room === rooms[0] ? unwrappedWidth : labelWrapWidth(options);
  const title = layoutTitle(model.title, measurerOf(options), fontSize, titleWidth);
  const frame = frameDrawing(title, titleGap, padding, bounds.width, bounds.height);
  const lines = edges.map(({ box }) => box);
  translateLayout(
    nodes.map(({ box }) => box),
    lines,
    frame.dx - bounds.left,
    frame.dy - bounds.top,
  );

  const routeXs: RouteXs = new Map();
  for (const { route } of lines) indexRouteXs(routeXs, route);
  const filledBoxes: FilledBox[] = [];
  const drawn = { groups: '', titles: '', casings: '', edges: '', labels: '', nodes: '' };
  for (const drawing of nodes) {
    drawn.nodes += drawNode(drawing, icons);
    if (drawing.node.kind !== 'boundary') continue;
    const { group, title: ownTitle } = drawBoundary(drawing, nodes, routeXs, options);
    drawn.groups += group;
    drawn.titles += ownTitle;
    const { shape } = drawing.style;
    if (hasVisibleFill(shape)) filledBoxes.push({ box: boundsOf(drawing.box), shape });
  }
  for (const [line, way] of relationshipPaths(edges, nodes, isHorizontalDir(direction))) {
    const { edge, style, label, box } = line;
    const relationship = drawRelationship(line, way, filledBoxes);
    drawn.casings += relationship.casing;
    drawn.edges += relationship.edge;
    const ink = edge.type === 'include' || edge.type === 'extend' ? ' fill="var(--_m)"' : '';
    if (label.width > 0) {
      const attrs = ink + style.text;
      drawn.labels += drawEdgeLabel(edge.id, label, box.labelX, box.labelY, attrs, icons);
    }
  }

  const body =
    frame.title +
    layer('dravik-clusters', drawn.groups) +
    wrapCasings(drawn.casings) +
    layer('dravik-edges', drawn.edges, edgesLayerAttrs) +
    layer('dravik-cluster-titles', drawn.titles) +
    layer('dravik-edge-labels', drawn.labels, ` font-size="${smallSize}"`) +
    `<g class="dravik-nodes">${drawn.nodes}</g>`;
  const { width, height } = frame;
  const svg = wrapSvgDocument('usecase', width, height, fontSize, options, model, body);
  return { svg, width, height, links: [] };
}

/** Places everything and returns what the drawing takes up. */
function layOut(
  nodes: readonly UseCaseBox[],
  edges: readonly UseCaseLine[],
  { section, options, direction, room }: BuildSettings,
): DrawingBounds {
  const boxes = nodes.map(({ box }) => box);
  const lines = edges.map(({ box }) => box);
  const nodeSep = spacing(section, 'nodeSpacing', 32) * room.spacing;
  const rankSep = spacing(section, 'rankSpacing', 72) * (0.3 + 0.7 * room.spacing);
  const place = (some: readonly CompoundNode[], between: readonly CompoundEdge[]) =>
    compoundLayout(some, between, direction, {
      nodeSep,
      edgeSep: 8 + 8 * room.spacing,
      rankSep,
      portSep: 20,
    });
  if (room !== rooms[0]) layOutApart(boxes, lines, nodeSep, place);
  else place(boxes, lines);
  const ends = endsBySide(lines, boxes);
  settleNodes(nodes, isHorizontalDir(direction));
  spreadPorts(ends, nodes);
  const placeLoopLabels = () => {
    relationshipPaths(edges, nodes, isHorizontalDir(direction));
    return [];
  };
  const placeWidth = clampToMaxWidth(options, Infinity, 1, 2 * (options.padding ?? 8));
  return boundsInRows(boxes, lines, placeLoopLabels, placeWidth, nodeSep);
}

const spacing = (section: DataMap, key: string, fallback: number): number =>
  numberUpTo(section.get(key), fallback, aboveZero, largestSpacing);

const boundsOf = ({ x, y, w, h }: CompoundNode): FilledBox['box'] => [
  x - w / 2,
  y - h / 2,
  x + w / 2,
  y + h / 2,
];

/** A system boundary, or a package with its title on a tab. */
function drawBoundary(
  drawing: UseCaseBox,
  nodes: readonly UseCaseBox[],
  routeXs: RouteXs,
  { icons }: RenderOptions,
) {
  const { node, style, label, box } = drawing;
  const classes = ` dravik-boundary${authorClasses(node.cssClasses.join(' '))}`;
  const group = { ...drawing, id: node.id, classes };
  if (!node.isPackage) return drawTitledGroup(group, nodes, routeXs, icons);
  const [left, top, right, bottom] = boundsOf(box);
  const tab = { right: Math.min(left + label.width + 20, right), bottom: top + label.height + 12 };
  const [x, y] = [(left + tab.right) / 2, (top + tab.bottom) / 2];
  const { inside, above } = drawTitle(group, x, y, nodes, routeXs, icons, 'var(--_m)');
  // From the middle of the bottom around, so that every corner is rounded.
  const outline = [
    { x: box.x, y: bottom },
    { x: left, y: bottom },
    { x: left, y: top },
    { x: tab.right, y: top },
    { x: tab.right, y: tab.bottom },
    { x: right, y: tab.bottom },
    { x: right, y: bottom },
    { x: box.x, y: bottom },
  ];
  const frame =
    shapePath(`${roundedLine(outline, packageRadius)}Z`, groupPaint(style.shape)) +
    strokes(
      path`M${left},${tab.bottom}H${tab.right}`,
      ` class="dravik-boundary-tab" stroke="var(--_b)"${style.line}`,
    );
  return { group: groupElement(classes, node.id, frame + inside), title: above };
}
