import type { DiagramConfig } from '../../engine/config';
import { measurerOf } from '../../engine/measuring';
import { svgNum } from '../../engine/svg-text';
import type { TextMeasurer } from '../../engine/text-style';
import type { Drawing, IconHook, RenderOptions } from '../../engine/type-module';
import { drawBox, drawGroupBox, nodePaint } from '../../kit/drawing/box-drawing';
import { layoutTitle } from '../../kit/drawing/diagram-titles';
import { frameDrawing, layer } from '../../kit/drawing/drawing-frame';
import { iconSvg } from '../../kit/drawing/icon-drawing';
import { drawLabel } from '../../kit/drawing/label-drawing';
import { rememberLabels } from '../../kit/drawing/remembered-labels';
import {
  labelWrapWidth,
  pickNarrowLayout,
  unwrappedWidth,
} from '../../kit/drawing/responsive-fitting';
import { withRoundedCorners } from '../../kit/drawing/style-attributes';
import { wrapSvgDocument } from '../../kit/drawing/svg-document';
import { edgeElement, edgesLayerAttrs } from '../../kit/shapes/edge-element';
import { drawEdgeLabel } from '../../kit/shapes/edge-label';
import { groupElement, nodeElement } from '../../kit/shapes/node-element';
import { DrawingBounds } from '../../layout/drawing-bounds';
import { arrowHead } from '../../layout/markers';
import { roundedLine, shortenedLine } from '../../layout/rounded-line';
import { placeOnGrid, type GridPlacement } from './grid';
import { cutToTile, withOwnIcons } from './icons';
import { edgeLabelSpots, groupTitleSpot, uprightPieces, type Piece } from './label-spots';
import type { ArchitectureModel } from './model';
import { insetOf, junctionRadius, routeEdges, type EdgeRoute, type RouteEnd } from './routes';
import {
  layOutArchitecture,
  readSettings,
  type ArchitectureLayout,
  type ArchitectureSettings,
  type PlacedGroup,
  type PlacedNode,
} from './sizes';

const titleGap = 12;
const cornerRadius = 6;
const lineRoom = 4;
const labelGap = 4;
const titleTop = 6;
const titleIconGap = 6;

/** What stays the same in all builds of a render. */
interface Scene {
  readonly model: ArchitectureModel;
  readonly grid: GridPlacement;
  readonly options: RenderOptions;
  readonly measurer: TextMeasurer;
  readonly icons: IconHook;
}

/** Draws an architecture diagram; in a narrow place with its services closer together. */
export function renderArchitecture(
  model: ArchitectureModel,
  config: DiagramConfig,
  options: RenderOptions,
): Drawing {
  const measurer = measurerOf(options);
  const labels = rememberLabels(measurer);
  const icons = withOwnIcons(options.icons);
  const scene: Scene = { model, grid: placeOnGrid(model), options, measurer, icons };
  return pickNarrowLayout(options, (narrow) =>
    draw(scene, readSettings(config, options, labels, narrow), narrow),
  );
}

function draw(scene: Scene, settings: ArchitectureSettings, narrow: boolean): Drawing {
  const { model, grid, options, measurer, icons } = scene;
  const { padding = 8 } = options;
  const { fontSize, edgeLabelSize } = settings;
  const layOut = (titleRoom?: ReadonlyMap<string, number>) => {
    const layout = layOutArchitecture(model, grid, settings, titleRoom);
    const routes = routeEdges(model.edges, layout, settings).filter(
      ({ points }) => points.length > 1,
    );
    return { layout, routes };
  };
  let { layout, routes } = layOut();
  const titleRoom = missingTitleRoom(layout, routes);
  if (titleRoom.size > 0) ({ layout, routes } = layOut(titleRoom));

  const bounds = new DrawingBounds();
  bounds.add({ x: layout.width / 2, y: layout.height / 2, w: layout.width, h: layout.height });
  const labelSpots = edgeLabelSpots(routes, layout.edgeLabels);
  let edges = '';
  let edgeLabels = '';
  for (const route of routes) {
    for (const point of route.points) bounds.add({ ...point, w: 2 * lineRoom, h: 2 * lineRoom });
    edges += drawEdge(route);
    const spot = labelSpots.get(route);
    if (!spot) continue;
    const { label, x, y } = spot;
    bounds.add({ x, y, w: label.width + 8, h: label.height });
    edgeLabels += drawEdgeLabel(idOf(route), label, x, y, '', icons);
  }
  const uprights = uprightPieces(routes);
  const groups = Array.from(layout.groups.values(), (group) => drawGroup(group, uprights, icons));
  const nodes = Array.from(layout.nodes.values(), (node) => drawNode(node, scene, settings));

  const titleWidth = narrow ? labelWrapWidth(options) : unwrappedWidth;
  const title = layoutTitle(model.title, measurer, fontSize, titleWidth);
  const frame = frameDrawing(title, titleGap, padding, bounds.width, bounds.height);
  const content =
    layer('dravik-clusters', groups.join('')) +
    layer('dravik-edges', edges, `${edgesLayerAttrs} stroke-linejoin="round"`) +
    layer('dravik-edge-labels', edgeLabels, ` font-size="${edgeLabelSize}"`) +
    layer('dravik-nodes', nodes.join(''));
  const x = Math.round(frame.dx - bounds.left);
  const y = Math.round(frame.dy - bounds.top);
  const body = frame.title + (content && `<g transform="translate(${x},${y})">${content}</g>`);
  const { width, height } = frame;
  const svg = wrapSvgDocument('architecture', width, height, fontSize, options, model, body);
  return { svg, width, height, links: [] };
}

/** How much wider groups must be for a title that no edge runs through. */
function missingTitleRoom(
  { groups }: ArchitectureLayout,
  routes: readonly EdgeRoute[],
): ReadonlyMap<string, number> {
  const room = new Map<string, number>();
  const uprights = uprightPieces(routes);
  for (const [id, group] of groups) {
    const { missing } = groupTitleSpot(group, uprights);
    if (missing > 0) room.set(id, missing);
  }
  return room;
}

const idOf = ({ edge }: EdgeRoute) => `${edge.left.id}-${edge.right.id}`;

function drawEdge(route: EdgeRoute): string {
  const { edge, start, end, points } = route;
  const { left, right } = edge;
  const line = shortenedLine(points, insetOf(start, left.into), insetOf(end, right.into));
  const markers = (left.into ? headAt(start) : '') + (right.into ? headAt(end) : '');
  return edgeElement({ id: idOf(route), d: roundedLine(line, cornerRadius), markers });
}

const headAt = ({ x, y, dx, dy, gap }: RouteEnd) =>
  arrowHead('arrow_point', x + gap * dx, y + gap * dy, -dx, -dy, 'var(--_l)');

function drawGroup(placed: PlacedGroup, uprights: readonly Piece[], icons: IconHook): string {
  const { group, title, titleBlock, bounds } = placed;
  const { left, top, right, bottom } = bounds;
  const box = { x: (left + right) / 2, y: (top + bottom) / 2, w: right - left, h: bottom - top };
  const start = groupTitleSpot(placed, uprights).left;
  const middle = top + titleTop + titleBlock.height / 2;
  const { iconSize } = titleBlock;
  const icon =
    group.icon === undefined
      ? ''
      : iconSvg(group.icon, start, middle - iconSize / 2, iconSize, icons);
  const textLeft = start + (iconSize && iconSize + titleIconGap);
  const attrs = ' class="dravik-cluster-label" fill="var(--_m)"';
  const text = drawLabel(title, textLeft + title.width / 2, middle, attrs, icons);
  return groupElement('', group.id, drawGroupBox(box) + icon + text);
}

function drawNode(placed: PlacedNode, scene: Scene, settings: ArchitectureSettings): string {
  const { node, label, x, top } = placed;
  const { iconSize } = settings;
  if (node.type === 'junction') {
    const dot = `<circle cy="${svgNum(iconSize / 2)}" r="${junctionRadius}" fill="var(--_l)"/>`;
    return nodeElement('dravik-junction', node.id, x, top, dot);
  }
  const tile = drawBox(-iconSize / 2, 0, iconSize, iconSize, withRoundedCorners(nodePaint()));
  const labelY = iconSize + labelGap + label.height / 2;
  const title = drawLabel(label, 0, labelY, ' class="dravik-label"', scene.icons);
  const picture = drawPicture(placed, scene, settings);
  return nodeElement('dravik-service', node.id, x, top, tile + picture + title);
}

/** What stands in the tile of a service: an icon, or a short text. */
function drawPicture(
  { node }: PlacedNode,
  { icons, measurer }: Scene,
  { iconSize, fontSize, labels }: ArchitectureSettings,
): string {
  if (node.icon !== undefined) {
    return iconSvg(node.icon, -iconSize / 4, iconSize / 4, iconSize / 2, icons);
  }
  if (!node.iconText) return '';
  const size = Math.max(6, Math.round(fontSize * 0.75));
  const width = iconSize - 8;
  const text = cutToTile(labels(node.iconText, false, size, width), width, iconSize - 4, measurer);
  const attrs = ` class="dravik-icon-text" font-size="${size}"`;
  return drawLabel(text, 0, iconSize / 2, attrs, icons);
}
