import { configSection, type DiagramConfig } from '../../engine/config';
import { measurerOf } from '../../engine/measuring';
import type { DiagramLink, Drawing, IconHook, RenderOptions } from '../../engine/type-module';
import { frameGraph } from '../../kit/shapes/graph-frame';
import { newGraphLayers, stackGraphLayers, type GraphLayers } from '../../kit/shapes/graph-layers';
import { indexRouteXs, type RouteXs } from '../../kit/shapes/group-titles';
import { groupLoops } from '../../kit/shapes/loop-room';
import { drawTitledGroup, filledBoxesOf, outerFirst } from '../../kit/shapes/titled-group';
import { rememberLabels } from '../../kit/drawing/remembered-labels';
import { pickDirection, pickNarrowForm, roomInside } from '../../kit/drawing/responsive-fitting';
import { cssClassSuffix } from '../../kit/drawing/style-attributes';
import { wrapSvgDocument } from '../../kit/drawing/svg-document';
import { lengthSetting, textOr } from '../../kit/keeping/type-settings';
import { compoundLayout } from '../../layout/compound-layout';
import type { FilledBox } from '../../layout/group-ink';
import { arrowInset } from '../../layout/markers';
import { boundsInRows, layOutApart } from '../../layout/packing';
import {
  normalizeDirection,
  type Box,
  type CompoundEdge,
  type CompoundNode,
  type Direction,
  type LayoutOptions,
} from '../../layout/records';
import { borderCrossings } from './border-crossings';
import { drawEdges } from './draw-edges';
import { drawVertex } from './draw-nodes';
import { toLayoutModel, type FlowLayoutModel } from './layout-model';
import type { FlowchartModel } from './model';
import {
  edgeLabelSize,
  measureEdges,
  measureNodes,
  type BuildSettings,
  type NodeDrawing,
} from './sizes';

/** What a type does in its own way that is a flowchart otherwise. */
export interface RendererVariant {
  readonly type: string;
  prepare(model: FlowLayoutModel): void;
  layout(
    nodes: readonly CompoundNode[],
    edges: readonly CompoundEdge[],
    direction: Direction,
    options: LayoutOptions,
    compact: boolean,
  ): void;
  /** Draws an outermost group. */
  drawGroup(drawing: NodeDrawing, direction: Direction, icons: IconHook | undefined): string;
  /** The part of an outermost group that takes its fill. */
  filledPart(box: CompoundNode, direction: Direction): Box;
}

/** Draws a flowchart; in a narrow place from top to bottom or closer together, when that makes it narrower. */
export function renderFlowchart(
  model: FlowchartModel,
  config: DiagramConfig,
  options: RenderOptions,
  variant?: RendererVariant,
): Drawing {
  const section = configSection(config, ...(variant ? [variant.type] : []), 'flowchart');
  const labels = rememberLabels(measurerOf(options));
  const { fontSize = 16 } = options;
  const hasLanes = variant !== undefined;
  return pickDirection(options, normalizeDirection(model.direction), (direction) =>
    pickNarrowForm(options, hasLanes ? 2 : 3, (form) => {
      const compact = form > 0;
      const tight = form > 1 || (compact && hasLanes);
      const shared = { section, options, labels, fontSize };
      const settings = { ...shared, direction, compact, tight, hasLanes };
      return drawFlowchart(model, settings, variant);
    }),
  );
}

function drawFlowchart(
  model: FlowchartModel,
  settings: BuildSettings,
  variant: RendererVariant | undefined,
): Drawing {
  const { section, options, fontSize, direction, compact } = settings;
  const { icons } = options;
  const layoutModel = toLayoutModel(model, textOr(section.get('curve'), undefined));
  variant?.prepare(layoutModel);
  const nodes = measureNodes(layoutModel, settings);
  const edges = measureEdges(layoutModel.edges, nodes, settings);

  const boxes = nodes.map(({ box }) => box);
  const lines = edges.map(({ box }) => box);
  const layoutOptions = layoutOptionsOf(settings);
  const { nodeSep } = layoutOptions;
  const place = (some: readonly CompoundNode[], between: readonly CompoundEdge[]) =>
    compoundLayout(some, between, direction, layoutOptions);
  if (variant) variant.layout(boxes, lines, direction, layoutOptions, compact);
  else if (compact) layOutApart(boxes, lines, nodeSep, place);
  else place(boxes, lines);
  // Lanes stay beside each other.
  const room = variant ? Infinity : roomInside(options);
  const bounds = boundsInRows(boxes, lines, () => groupLoops(nodes, lines), room, nodeSep);
  const frame = frameGraph(model.title, nodes, edges, bounds, settings);

  const routeXs: RouteXs = new Map();
  for (const { route } of lines) indexRouteXs(routeXs, route);
  if (variant) indexRouteXs(routeXs, borderCrossings(edges, nodes));
  const links: DiagramLink[] = [];
  const layers = newGraphLayers();
  for (const drawing of nodes) {
    if (!drawing.node.isGroup) layers.nodes += drawVertex(drawing, links, options);
  }
  const filledBoxes = drawGroups(layers, nodes, routeXs, settings, variant);
  drawEdges(layers, edges, nodes, filledBoxes, icons);
  const body = frame.title + stackGraphLayers(layers, ` font-size="${edgeLabelSize(settings)}"`);
  const { width, height } = frame;
  const type = variant?.type ?? 'flowchart';
  const svg = wrapSvgDocument(type, width, height, fontSize, options, model, body);
  return { svg, width, height, links };
}

/** Draws all groups and returns those with a fill. Titles that edges run through are drawn apart. */
function drawGroups(
  layers: GraphLayers,
  nodes: readonly NodeDrawing[],
  routeXs: RouteXs,
  { options, direction }: BuildSettings,
  variant: RendererVariant | undefined,
): readonly FilledBox[] {
  const groups = outerFirst(nodes).filter(({ node }) => node.isGroup);
  const variantOf = ({ box }: NodeDrawing) => (box.parent === -1 ? variant : undefined);
  for (const drawing of groups) {
    const { id, cssClasses } = drawing.node;
    const own = variantOf(drawing);
    if (own) {
      layers.groups += own.drawGroup(drawing, direction, options.icons);
    } else {
      const titled = { ...drawing, id, classes: cssClassSuffix(cssClasses) };
      const { group, title } = drawTitledGroup(titled, nodes, routeXs, options.icons);
      layers.groups += group;
      layers.titles += title;
    }
  }
  const parts = groups.map((drawing) => {
    const { box, style } = drawing;
    return { box: variantOf(drawing)?.filledPart(box, direction) ?? box, style };
  });
  return filledBoxesOf(parts);
}

function layoutOptionsOf({ section, compact, tight }: BuildSettings): LayoutOptions {
  const curve = textOr(section.get('curve'), '');
  return {
    nodeSep: lengthSetting(section, 'nodeSpacing', 40) * (compact ? 0.5 : 1),
    edgeSep: tight ? 8 : 16,
    rankSep: lengthSetting(section, 'rankSpacing', 48) * (compact ? 0.75 : 1),
    portSep: 20,
    tracks: curve.startsWith('step'),
    straight: curve === 'linear',
    headRoom: arrowInset('arrow_point'),
  };
}
