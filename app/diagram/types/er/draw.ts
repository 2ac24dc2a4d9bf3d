import { configSection, type DiagramConfig } from '../../engine/config';
import { measurerOf } from '../../engine/measuring';
import type { DiagramLink, Drawing, RenderOptions } from '../../engine/type-module';
import { rememberLabels } from '../../kit/drawing/remembered-labels';
import { pickDirection, pickNarrowForm, roomInside } from '../../kit/drawing/responsive-fitting';
import { wrapSvgDocument } from '../../kit/drawing/svg-document';
import { lengthSetting } from '../../kit/keeping/type-settings';
import { drawEdgeOnGround } from '../../kit/shapes/edge-element';
import { drawEdgeLabel } from '../../kit/shapes/edge-label';
import { frameGraph } from '../../kit/shapes/graph-frame';
import { newGraphLayers, stackGraphLayers } from '../../kit/shapes/graph-layers';
import { indexRouteXs, type RouteXs } from '../../kit/shapes/group-titles';
import { authorClasses, nodeElement } from '../../kit/shapes/node-element';
import { isInternalLink } from '../../kit/shapes/node-links';
import { arrangeSideEnds } from '../../kit/shapes/side-ends';
import { drawTitledGroup, filledBoxesOf, outerFirst } from '../../kit/shapes/titled-group';
import { compoundLayout } from '../../layout/compound-layout';
import type { DrawingBounds } from '../../layout/drawing-bounds';
import type { FilledBox } from '../../layout/group-ink';
import { boundsInRows, layOutApart } from '../../layout/packing';
import {
  normalizeDirection,
  type CompoundEdge,
  type CompoundNode,
  type LayoutOptions,
  type MarkedPath,
} from '../../layout/records';
import { drawCrowsFoot } from './crows-feet';
import { toErGraph, type ErEdge, type ErGraph } from './layout-model';
import type { ErModel } from './model';
import { relationPath } from './relation-lines';
import {
  measureEdges,
  measureNodes,
  textSize,
  type BuildSettings,
  type EdgeDrawing,
  type NodeDrawing,
} from './sizes';
import { drawTable } from './table';

/** Between ends on one side of a table. */
const mostStep = 18;

/** Draws an entity-relationship diagram; in a narrow place from top to bottom or closer together, when that makes it narrower. */
export function renderErDiagram(
  model: ErModel,
  config: DiagramConfig,
  options: RenderOptions,
): Drawing {
  const shared = {
    section: configSection(config, 'er'),
    options,
    labels: rememberLabels(measurerOf(options)),
    fontSize: options.fontSize ?? 16,
    hasMonoAttributes: options.monospace?.includes('attributes') ?? false,
  };
  const graph = toErGraph(model);
  return pickDirection(options, normalizeDirection(model.direction), (direction) =>
    pickNarrowForm(options, 3, (form) =>
      draw(model, graph, { ...shared, direction, compact: form > 0, tight: form > 1 }),
    ),
  );
}

function draw(model: ErModel, graph: ErGraph, settings: BuildSettings): Drawing {
  const { options, fontSize } = settings;
  const { icons } = options;
  const edges = measureEdges(graph.edges, settings);
  const nodes = measureNodes(graph, model, edges, settings);
  const bounds = layOut(nodes, edges, settings);
  const frame = frameGraph(model.title, nodes, edges, bounds, settings);

  const routeXs: RouteXs = new Map();
  for (const { box } of edges) indexRouteXs(routeXs, box.route);
  const links: DiagramLink[] = [];
  const drawn = newGraphLayers();
  const groups = outerFirst(nodes).filter(({ node }) => !node.entity);
  for (const drawing of groups) {
    const { node } = drawing;
    const titled = { ...drawing, id: node.id, classes: authorClasses(node.cssClasses.join(' ')) };
    const { group, title: ownTitle } = drawTitledGroup(titled, nodes, routeXs, icons);
    drawn.groups += group;
    drawn.titles += ownTitle;
  }
  for (const drawing of nodes) drawn.nodes += drawEntity(drawing, links, options);

  const filledBoxes = filledBoxesOf(groups);
  const loops = new Map(nodes.flatMap((node) => [...node.loops.pathsAt(node.box)]));
  for (const { edge, label, box } of edges) {
    const path = loops.get(box) ?? relationPath(box.route);
    if (!path) continue;
    const { casing, edge: element } = drawRelationship(edge, path, filledBoxes);
    drawn.casings += casing;
    drawn.edges += element;
    if (label.width > 0) {
      drawn.labels += drawEdgeLabel(edge.id, label, box.labelX, box.labelY, '', icons);
    }
  }

  const body = frame.title + stackGraphLayers(drawn, ` font-size="${textSize(settings)}"`);
  const { width, height } = frame;
  const svg = wrapSvgDocument('er', width, height, fontSize, options, model, body);
  return { svg, width, height, links };
}

/** Places everything and returns what the drawing takes up. */
function layOut(
  nodes: readonly NodeDrawing[],
  edges: readonly EdgeDrawing[],
  { section, options, direction, compact, tight }: BuildSettings,
): DrawingBounds {
  const boxes = nodes.map(({ box }) => box);
  const lines = edges.map(({ box }) => box);
  const nodeSep = lengthSetting(section, 'nodeSpacing', 48) * (tight ? 0.35 : compact ? 0.5 : 1);
  const layoutOptions: LayoutOptions = {
    nodeSep,
    edgeSep: tight ? 8 : compact ? 12 : 20,
    rankSep: lengthSetting(section, 'rankSpacing', 64),
    portSep: 24,
  };
  const place = (some: readonly CompoundNode[], between: readonly CompoundEdge[]) =>
    compoundLayout(some, between, direction, layoutOptions);
  if (compact) layOutApart(boxes, lines, nodeSep, place);
  else place(boxes, lines);
  const drawnSizes = nodes.map(({ box, table = box }) => ({ box, w: table.w, h: table.h }));
  arrangeSideEnds(lines, drawnSizes, mostStep);
  // From here on only what is drawn counts.
  for (const { box, table } of nodes) if (table) Object.assign(box, { w: table.w, h: table.h });

  const loopExtents = () =>
    nodes.map(({ box, loops }, node) => {
      // The labels of loops get their places by this.
      loops.pathsAt(box);
      return { ...loops.extentAt(box), node };
    });
  const room = roomInside(options);
  return boundsInRows(boxes, lines, loopExtents, room, nodeSep);
}

function drawEntity(
  { node, style, table, box }: NodeDrawing,
  links: DiagramLink[],
  options: RenderOptions,
): string {
  if (!table) return '';
  const classes = authorClasses(node.cssClasses.join(' '));
  const internalName = isInternalLink(classes) ? node.label : undefined;
  const content = drawTable(table, style, node.id, internalName, links, options);
  return nodeElement(`dravik-entity${classes}`, node.id, box.x, box.y, content);
}

function drawRelationship(edge: ErEdge, path: MarkedPath, filledBoxes: readonly FilledBox[]) {
  const { id, startCardinality, endCardinality, isIdentifying } = edge;
  const { sx, sy, sdx, sdy, ex, ey, edx, edy } = path;
  const classes = isIdentifying ? ' dravik-er-identifying' : ' dravik-er-non-identifying';
  return drawEdgeOnGround(
    { classes, id, path, dash: isIdentifying ? undefined : '4 3' },
    () => drawCrowsFoot(startCardinality, sx, sy, sdx, sdy),
    () => drawCrowsFoot(endCardinality, ex, ey, edx, edy),
    filledBoxes,
  );
}
