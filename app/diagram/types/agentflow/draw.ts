import { configSection, type DiagramConfig } from '../../engine/config';
import { measurerOf } from '../../engine/measuring';
import type { DiagramLink, Drawing, RenderOptions } from '../../engine/type-module';
import { rememberLabels } from '../../kit/drawing/remembered-labels';
import { pickDirection, pickNarrowForm, roomInside } from '../../kit/drawing/responsive-fitting';
import { wrapSvgDocument } from '../../kit/drawing/svg-document';
import { lengthSetting, textOr } from '../../kit/keeping/type-settings';
import { drawArrowEdge } from '../../kit/shapes/edge-element';
import { clippedEdges } from '../../kit/shapes/edge-ends-on-shapes';
import { drawEdgeLabel } from '../../kit/shapes/edge-label';
import { frameGraph } from '../../kit/shapes/graph-frame';
import { newGraphLayers, stackGraphLayers } from '../../kit/shapes/graph-layers';
import { indexRouteXs, type RouteXs } from '../../kit/shapes/group-titles';
import { groupLoops } from '../../kit/shapes/loop-room';
import { shapePadX, shapePadY } from '../../kit/shapes/shape-geometry';
import { shapeSize, shapeSpan } from '../../kit/shapes/shape-catalogue';
import { filledBoxesOf, outerFirst } from '../../kit/shapes/titled-group';
import { compoundLayout } from '../../layout/compound-layout';
import { arrowInset } from '../../layout/markers';
import { flowFinder } from '../../layout/nesting';
import { boundsInRows } from '../../layout/packing';
import { normalizeDirection, type MarkedPath } from '../../layout/records';
import type { FlowEdge } from '../flowchart/layout-model';
import {
  edgeLabelSize,
  measureEdges,
  measureNodes,
  type BuildSettings,
  type EdgeDrawing,
  type NodeDrawing,
} from '../flowchart/sizes';
import { addLabelRoom, containerPaths, findContainerEdges } from './container-edges';
import { drawAgentNode, drawFlow } from './draw-nodes';
import { toAgentGraph, type AgentGraph } from './layout-model';
import type { AgentflowModel } from './model';

/** The room for the sign of a collapsed flow. */
const collapsedMark = 14;

/** The settings of the language, with what holds without them. */
const defaults = { wrappingWidth: 120, minNodeWidth: 120, nodeSpacing: 40, rankSpacing: 48 };

/** Draws an agent workflow; in a narrow place from top to bottom or closer together, when that makes it narrower. */
export function renderAgentflow(
  model: AgentflowModel,
  config: DiagramConfig,
  options: RenderOptions,
): Drawing {
  const own = configSection(config, 'agentflow');
  const section = new Map(
    Object.entries(defaults).map(([key, value]) => [key, lengthSetting(own, key, value)]),
  );
  const curve = textOr(configSection(config, 'flowchart').get('curve'), undefined);
  const graph = toAgentGraph(model, curve);
  const labels = rememberLabels(measurerOf(options));
  const { fontSize = 16 } = options;
  return pickDirection(options, normalizeDirection(model.direction), (direction) =>
    pickNarrowForm(options, 3, (form) => {
      const shared = { section, options, labels, fontSize, direction, hasLanes: false };
      return draw(model, graph, { ...shared, compact: form > 0, tight: form > 1 });
    }),
  );
}

function draw(model: AgentflowModel, graph: AgentGraph, settings: BuildSettings): Drawing {
  const { section, options, fontSize, direction, compact, tight } = settings;
  const { icons } = options;
  const nodes = measureNodes(graph, settings).map((node) => withLeastWidth(node, settings));
  const edges = measureEdges(graph.edges, nodes, settings);
  const boxes = nodes.map(({ box }) => box);
  const flowAround = flowFinder(boxes, direction);
  const directionIn = (flow: number) => boxes[flow]?.dir ?? flowAround(flow);
  const containerEdges = findContainerEdges(edges, nodes);
  for (const edge of containerEdges) {
    const flow = boxes[edge.flow];
    if (flow) addLabelRoom(edge, flow, directionIn(edge.flow));
  }

  const apart = new Set(containerEdges.map(({ drawing }) => drawing));
  const laidOut = edges.filter((edge) => !apart.has(edge));
  const lines = laidOut.map(({ box }) => box);
  const nodeSep = lengthSetting(section, 'nodeSpacing', 0) * (tight ? 0.25 : compact ? 0.5 : 1);
  compoundLayout(boxes, lines, direction, {
    nodeSep,
    edgeSep: tight ? 8 : 16,
    rankSep: lengthSetting(section, 'rankSpacing', 0) * (compact ? 0.75 : 1),
    portSep: 20,
    headRoom: arrowInset('arrow_point'),
  });
  const room = roomInside(options);
  const bounds = boundsInRows(boxes, lines, () => groupLoops(nodes, lines), room, nodeSep);
  const frame = frameGraph(model.title, nodes, laidOut, bounds, settings);

  const containerLines = containerPaths(containerEdges, nodes, directionIn);
  const paths = clippedEdges(
    laidOut.map(({ edge, box }) => ({ ...edge, box })),
    nodes,
  );
  const routeXs: RouteXs = new Map();
  for (const { route } of lines) indexRouteXs(routeXs, route);
  for (const line of containerLines) {
    if (!line) continue;
    const { sx, sy, ex, ey } = line;
    indexRouteXs(routeXs, [
      { x: sx, y: sy },
      { x: ex, y: ey },
    ]);
  }

  const links: DiagramLink[] = [];
  const drawn = newGraphLayers();
  const flows = outerFirst(nodes).filter(({ node }) => node.isGroup);
  for (const drawing of flows) {
    const { group, title: ownTitle } = drawFlow(drawing, nodes, routeXs, options);
    drawn.groups += group;
    drawn.titles += ownTitle;
  }
  for (const [place, drawing] of nodes.entries()) {
    const kind = graph.nodes[place]?.kind ?? 'task';
    if (!drawing.node.isGroup) drawn.nodes += drawAgentNode(drawing, nodes, kind, links, options);
  }
  const filledBoxes = filledBoxesOf(flows);
  const drawEdge = ({ edge, style, label, box }: EdgeDrawing, path: MarkedPath | undefined) => {
    if (!path) return;
    const { id, startKind, endKind } = edge;
    const dash = edge.stroke === 'dotted' ? '3 4' : undefined;
    const classes = ` dravik-edge-${meaningOf(edge)}`;
    const parts = { classes, id, path, startKind, endKind, style, dash };
    const { casing, edge: element } = drawArrowEdge(parts, filledBoxes);
    drawn.casings += casing;
    drawn.edges += element;
    if (label.width > 0) {
      drawn.labels += drawEdgeLabel(id, label, box.labelX, box.labelY, style.text, icons);
    }
  };
  for (const [index, drawing] of laidOut.entries()) drawEdge(drawing, paths[index]);
  for (const [index, { drawing }] of containerEdges.entries()) {
    drawEdge(drawing, containerLines[index]);
  }

  const body = frame.title + stackGraphLayers(drawn, ` font-size="${edgeLabelSize(settings)}"`);
  const { width, height } = frame;
  const svg = wrapSvgDocument('agentflow', width, height, fontSize, options, model, body);
  return { svg, width, height, links };
}

/** Shapes with little text are as wide as most others; only decisions follow their text. */
function withLeastWidth(drawing: NodeDrawing, { section, tight }: BuildSettings): NodeDrawing {
  const { node, shape, label, box, isSideways } = drawing;
  if (node.isGroup) return drawing;
  const least = shape === 'diam' || tight ? 0 : lengthSetting(section, 'minNodeWidth', 0);
  const labelWidth = Math.max(label.width, least);
  const size =
    shape === 'collapsedGroup'
      ? {
          w: labelWidth + 2 * shapePadX,
          h: label.height + 2 * shapePadY + collapsedMark,
          dy: -collapsedMark / 2,
        }
      : shapeSize(shape, labelWidth, label.height);
  box.w = size.w;
  box.h = size.h;
  box.span = shapeSpan(shape, size.w, size.h, isSideways);
  return { ...drawing, ...size };
}

/** What an arrow says: what comes next, what happens on failure, or only what is looked up. */
const meaningOf = ({ stroke, endKind }: FlowEdge): string =>
  stroke === 'dotted' ? 'reference' : endKind === 'arrow_cross' ? 'failure' : 'sequence';
