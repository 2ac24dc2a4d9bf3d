import { configSection, type DiagramConfig } from '../../engine/config';
import { measurerOf } from '../../engine/measuring';
import type { Drawing, RenderOptions } from '../../engine/type-module';
import { groupPaint } from '../../kit/drawing/box-drawing';
import { rememberLabels } from '../../kit/drawing/remembered-labels';
import { pickDirection, pickNarrowForm, roomInside } from '../../kit/drawing/responsive-fitting';
import { path } from '../../kit/drawing/svg-path';
import { wrapSvgDocument } from '../../kit/drawing/svg-document';
import { lengthSetting } from '../../kit/keeping/type-settings';
import { drawEdgeLabel } from '../../kit/shapes/edge-label';
import { frameGraph } from '../../kit/shapes/graph-frame';
import { newGraphLayers, stackGraphLayers } from '../../kit/shapes/graph-layers';
import { indexRouteXs, type RouteXs } from '../../kit/shapes/group-titles';
import { authorClasses, groupElement } from '../../kit/shapes/node-element';
import { shapePath, strokes } from '../../kit/shapes/shape-geometry';
import { endsBySide } from '../../kit/shapes/side-ends';
import { drawTitle, drawTitledGroup, filledBoxesOf } from '../../kit/shapes/titled-group';
import { compoundLayout } from '../../layout/compound-layout';
import type { DrawingBounds } from '../../layout/drawing-bounds';
import { boundsInRows, layOutApart } from '../../layout/packing';
import {
  isHorizontalDir,
  normalizeDirection,
  type CompoundEdge,
  type CompoundNode,
} from '../../layout/records';
import { roundedLine } from '../../layout/rounded-line';
import { isDependency, toUseCaseGraph, type UseCaseGraph } from './layout-model';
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

/** A path can't follow the theme's corners. */
const packageRadius = 8;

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
  return pickDirection(options, normalizeDirection(model.direction), (direction) =>
    pickNarrowForm(options, rooms.length, (form) =>
      draw(model, graph, {
        ...shared,
        direction,
        room: rooms[form] ?? rooms[0],
        compact: form > 0,
      }),
    ),
  );
}

function draw(model: UseCaseModel, graph: UseCaseGraph, settings: BuildSettings): Drawing {
  const { options, fontSize, smallSize, direction } = settings;
  const { icons } = options;
  const nodes = measureNodes(graph, settings);
  const edges = measureEdges(graph, nodes, settings);
  const bounds = layOut(nodes, edges, settings);
  const frame = frameGraph(model.title, nodes, edges, bounds, settings);

  const routeXs: RouteXs = new Map();
  for (const { box } of edges) indexRouteXs(routeXs, box.route);
  const drawn = newGraphLayers();
  const boundaries = nodes.filter(({ node }) => node.kind === 'boundary');
  for (const boundary of boundaries) {
    const { group, title } = drawBoundary(boundary, nodes, routeXs, options);
    drawn.groups += group;
    drawn.titles += title;
  }
  for (const drawing of nodes) drawn.nodes += drawNode(drawing, icons);

  const filledBoxes = filledBoxesOf(boundaries);
  for (const [line, way] of relationshipPaths(edges, nodes, isHorizontalDir(direction))) {
    const { edge, style, label, box } = line;
    const { casing, edge: element } = drawRelationship(line, way, filledBoxes);
    drawn.casings += casing;
    drawn.edges += element;
    if (label.width > 0) {
      const attrs = (isDependency(edge) ? ' fill="var(--_m)"' : '') + style.text;
      drawn.labels += drawEdgeLabel(edge.id, label, box.labelX, box.labelY, attrs, icons);
    }
  }

  const body = frame.title + stackGraphLayers(drawn, ` font-size="${smallSize}"`);
  const { width, height } = frame;
  const svg = wrapSvgDocument('usecase', width, height, fontSize, options, model, body);
  return { svg, width, height, links: [] };
}

/** Places everything and returns what the drawing takes up. */
function layOut(
  nodes: readonly UseCaseBox[],
  edges: readonly UseCaseLine[],
  { section, options, direction, room, compact }: BuildSettings,
): DrawingBounds {
  const boxes = nodes.map(({ box }) => box);
  const lines = edges.map(({ box }) => box);
  const nodeSep = lengthSetting(section, 'nodeSpacing', 32) * room.spacing;
  const rankSep = lengthSetting(section, 'rankSpacing', 72) * (0.3 + 0.7 * room.spacing);
  const place = (some: readonly CompoundNode[], between: readonly CompoundEdge[]) =>
    compoundLayout(some, between, direction, {
      nodeSep,
      edgeSep: 8 + 8 * room.spacing,
      rankSep,
      portSep: 20,
    });
  if (compact) layOutApart(boxes, lines, nodeSep, place);
  else place(boxes, lines);
  const ends = endsBySide(lines, boxes);
  settleNodes(nodes, isHorizontalDir(direction));
  spreadPorts(ends, nodes);
  const placeLoopLabels = () => {
    relationshipPaths(edges, nodes, isHorizontalDir(direction));
    return [];
  };
  return boundsInRows(boxes, lines, placeLoopLabels, roomInside(options), nodeSep);
}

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
  const [left, top] = [box.x - box.w / 2, box.y - box.h / 2];
  const [right, bottom] = [left + box.w, top + box.h];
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
