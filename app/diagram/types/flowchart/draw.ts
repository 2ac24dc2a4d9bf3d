import { hasVisibleFill } from '../../engine/colours';
import { configSection, type DiagramConfig } from '../../engine/config';
import { measurerOf } from '../../engine/measuring';
import type { DiagramLink, Drawing, IconHook, RenderOptions } from '../../engine/type-module';
import { layoutTitle } from '../../kit/drawing/diagram-titles';
import { frameDrawing, layer } from '../../kit/drawing/drawing-frame';
import { edgesLayerAttrs } from '../../kit/shapes/edge-element';
import { indexRouteXs, type RouteXs } from '../../kit/shapes/group-titles';
import { withGroupLoops } from '../../kit/shapes/loop-room';
import { drawTitledGroup, outerFirst } from '../../kit/shapes/titled-group';
import { rememberLabels } from '../../kit/drawing/remembered-labels';
import {
  labelWrapWidth,
  pickAutoDirection,
  pickNarrowForm,
  unwrappedWidth,
} from '../../kit/drawing/responsive-fitting';
import { cssClassSuffix } from '../../kit/drawing/style-attributes';
import { wrapSvgDocument } from '../../kit/drawing/svg-document';
import { textOr } from '../../kit/keeping/type-settings';
import { wrapCasings } from '../../layout/casings';
import { compoundLayout, translateLayout } from '../../layout/compound-layout';
import type { FilledBox } from '../../layout/group-ink';
import { arrowInset } from '../../layout/markers';
import {
  isHorizontalDir,
  normalizeDirection,
  type CompoundEdge,
  type CompoundNode,
  type Direction,
  type LayoutOptions,
  type LayoutSize,
} from '../../layout/records';
import { borderCrossings } from './border-crossings';
import { drawEdges } from './draw-edges';
import { drawVertex } from './draw-nodes';
import { toLayoutModel, type FlowLayoutModel } from './layout-model';
import type { FlowchartModel } from './model';
import {
  configNumber,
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
  ): LayoutSize;
  /** Draws an outermost group. */
  drawGroup(drawing: NodeDrawing, direction: Direction, icons: IconHook | undefined): string;
  /** The part of an outermost group that takes its fill. */
  filledBox(box: CompoundNode, direction: Direction): FilledBox['box'];
}

const titleGap = 12;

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
  const build = (isUpright: boolean) =>
    pickNarrowForm(options, hasLanes ? 2 : 3, (form) => {
      const direction = isUpright ? 'TB' : normalizeDirection(model.direction);
      const compact = form > 0;
      const tight = form > 1 || (compact && hasLanes);
      const shared = { section, options, labels, fontSize };
      const settings = { ...shared, direction, compact, tight, hasLanes };
      return drawFlowchart(model, settings, variant);
    });
  return isHorizontalDir(model.direction) ? pickAutoDirection(options, build) : build(false);
}

function drawFlowchart(
  model: FlowchartModel,
  settings: BuildSettings,
  variant: RendererVariant | undefined,
): Drawing {
  const { section, options, fontSize, direction, compact } = settings;
  const layoutModel = toLayoutModel(model, textOr(section.get('curve'), undefined));
  variant?.prepare(layoutModel);
  const nodes = measureNodes(layoutModel, settings);
  const edges = measureEdges(layoutModel.edges, nodes, settings);

  const boxes = nodes.map(({ box }) => box);
  const lines = edges.map(({ box }) => box);
  const layoutOptions = layoutOptionsOf(settings);
  const laidOut = variant
    ? variant.layout(boxes, lines, direction, layoutOptions, compact)
    : compoundLayout(boxes, lines, direction, layoutOptions);
  const size = withGroupLoops(laidOut, nodes, lines);
  const titleWidth = compact ? labelWrapWidth(options) : unwrappedWidth;
  const title = layoutTitle(model.title, measurerOf(options), fontSize, titleWidth);
  const frame = frameDrawing(title, titleGap, options.padding ?? 8, size.width, size.height);
  translateLayout(boxes, lines, frame.dx, frame.dy);

  const routeXs: RouteXs = new Map();
  for (const { route } of lines) indexRouteXs(routeXs, route);
  if (variant) indexRouteXs(routeXs, borderCrossings(edges, nodes));
  const { clusters, titles, vertices, filledBoxes, links } = drawNodes(
    nodes,
    routeXs,
    settings,
    variant,
  );
  const drawn = drawEdges(edges, nodes, filledBoxes, options.icons);
  const body =
    frame.title +
    layer('dravik-clusters', clusters) +
    wrapCasings(drawn.casings) +
    layer('dravik-edges', drawn.edges, edgesLayerAttrs) +
    layer('dravik-cluster-titles', titles) +
    layer('dravik-edge-labels', drawn.labels, ` font-size="${edgeLabelSize(settings)}"`) +
    `<g class="dravik-nodes">${vertices}</g>`;
  const { width, height } = frame;
  const type = variant?.type ?? 'flowchart';
  const svg = wrapSvgDocument(type, width, height, fontSize, options, model, body);
  return { svg, width, height, links };
}

/** Draws vertices and groups. Titles of groups that edges run through are drawn apart. */
function drawNodes(
  nodes: readonly NodeDrawing[],
  routeXs: RouteXs,
  { options, direction }: BuildSettings,
  variant: RendererVariant | undefined,
) {
  const links: DiagramLink[] = [];
  const filledBoxes: FilledBox[] = [];
  const drawn = { clusters: '', titles: '', vertices: '' };
  for (const drawing of nodes) {
    if (!drawing.node.isGroup) drawn.vertices += drawVertex(drawing, links, options);
  }
  for (const drawing of outerFirst(nodes)) {
    const { node, style, box } = drawing;
    if (!node.isGroup) continue;
    const laneDrawer = box.parent === -1 ? variant : undefined;
    if (hasVisibleFill(style.shape)) {
      const filled = laneDrawer?.filledBox(box, direction) ?? boundsOf(box);
      filledBoxes.push({ box: filled, shape: style.shape });
    }
    if (laneDrawer) {
      drawn.clusters += laneDrawer.drawGroup(drawing, direction, options.icons);
    } else {
      const titled = { ...drawing, id: node.id, classes: cssClassSuffix(node.cssClasses) };
      const { group, title } = drawTitledGroup(titled, nodes, routeXs, options.icons);
      drawn.clusters += group;
      drawn.titles += title;
    }
  }
  return { ...drawn, filledBoxes, links };
}

function layoutOptionsOf({ section, compact, tight }: BuildSettings): LayoutOptions {
  const curve = textOr(section.get('curve'), '');
  return {
    nodeSep: configNumber(section, 'nodeSpacing', 40) * (compact ? 0.5 : 1),
    edgeSep: tight ? 8 : 16,
    rankSep: configNumber(section, 'rankSpacing', 48) * (compact ? 0.75 : 1),
    portSep: 20,
    tracks: curve.startsWith('step'),
    straight: curve === 'linear',
    headRoom: arrowInset('arrow_point'),
  };
}

const boundsOf = ({ x, y, w, h }: CompoundNode): FilledBox['box'] => [
  x - w / 2,
  y - h / 2,
  x + w / 2,
  y + h / 2,
];
