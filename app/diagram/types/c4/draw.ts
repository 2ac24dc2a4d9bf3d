import type { DiagramConfig } from '../../engine/config';
import { DravikError } from '../../engine/dravik-error';
import { measurerOf } from '../../engine/measuring';
import { svgNum } from '../../engine/svg-text';
import type { DiagramLink, Drawing, RenderOptions } from '../../engine/type-module';
import { layoutTitle } from '../../kit/drawing/diagram-titles';
import { frameDrawing, layer } from '../../kit/drawing/drawing-frame';
import { rememberLabels, type LabelMaker } from '../../kit/drawing/remembered-labels';
import {
  labelWrapWidth,
  pickNarrowLayout,
  unwrappedWidth,
} from '../../kit/drawing/responsive-fitting';
import { compileStyles } from '../../kit/drawing/style-compiler';
import { wrapSvgDocument } from '../../kit/drawing/svg-document';
import { drawArrowEdge } from '../../kit/shapes/edge-element';
import { newGraphLayers, stackGraphLayers } from '../../kit/shapes/graph-layers';
import { filledBoxesOf } from '../../kit/shapes/titled-group';
import { DrawingBounds } from '../../layout/drawing-bounds';
import { arrowInset } from '../../layout/markers';
import { drawBoundary, drawShapeBox, styleOf } from './elements';
import { labelSpot, placeTitle, TakenArea } from './label-spots';
import type { C4Boundary, C4Model, C4Rel, C4Shape } from './model';
import type { FormedBox } from './outlines';
import { placeC4, type C4Places, type ShapeBox } from './place';
import { drawRelLabel, layoutRelLabel, relId } from './rel-labels';
import { routeRel, type RelRoute } from './rel-routes';
import { RouteGrid } from './route-grid';

/** Beyond this, lines are drawn straight and labels in their middles. */
const mostWork = 140_000;
/** By how much a line is moved aside whose counterpart runs the other way. */
const twinOffset = 7;
const largestOffset = 2000;
const headRoom = 16;
const titleGap = 12;
/** With more relations than this, other gaps would hardly help. */
const mostRetried = 60;
/** A label that covers no more than this is read with what lies under it. */
const coveredArea = 60;
/** The gaps between shapes that narrow builds try, while lines or labels find no free place. */
const narrowGaps = [36, 60, 84, 108];

interface Build {
  readonly model: C4Model;
  readonly options: RenderOptions;
  readonly labels: LabelMaker;
}

interface C4Drawing extends Drawing {
  /** How many relations found no free way, or no place for their label. */
  readonly squeezed: number;
}

export function drawC4(model: C4Model, _config: DiagramConfig, options: RenderOptions): Drawing {
  const build = { model, options, labels: rememberLabels(measurerOf(options)) };
  const { squeezed: _, ...drawing } = pickNarrowLayout(options, (isNarrow) => {
    if (!isNarrow) return drawBuild(build);
    const [first = 0, ...wider] = narrowGaps;
    let best = drawBuild(build, first);
    for (const gap of wider) {
      if (best.squeezed === 0 || model.rels.length > mostRetried) break;
      const next = drawBuild(build, gap);
      if (next.squeezed < best.squeezed) best = next;
    }
    return best;
  });
  return drawing;
}

/** A relation on its way between two boxes. */
interface PlacedRel {
  readonly rel: C4Rel;
  readonly route: RelRoute;
  readonly startKind: string;
  readonly endKind: string;
}

/** Draws with that gap between shapes and as wide as the place; without a gap, as wide as it wants. */
function drawBuild(build: Build, narrowGap?: number): C4Drawing {
  const { model, options, labels } = build;
  const { fontSize = 16, padding = 8, maxWidth = 320 } = options;
  const isNarrow = narrowGap !== undefined;
  const measurer = measurerOf(options);
  const smallSize = Math.round(0.8125 * fontSize);
  const places = placeC4(model, {
    labels,
    measurer,
    fontSize,
    smallSize,
    available: isNarrow ? Math.max(80, maxWidth - 2 * padding) : undefined,
    gap: narrowGap ?? 0,
  });
  const { boundaries, shapes } = places;
  const [root, ...inner] = boundaries;
  const grid = new RouteGrid();
  for (const box of inner) grid.frame(box);

  const work = model.rels.length * (shapes.length + boundaries.length + 3 * model.rels.length);
  const obstacles = work <= mostWork ? shapes : undefined;
  const rels = routeRels(model, places, obstacles, grid);
  const routes = rels.map(({ route }) => route);
  const taken = obstacles && takenBy(shapes, rels);
  if (taken) for (const box of inner) if (box.labels.length > 0) taken.add(placeTitle(box, routes));

  const extent = new DrawingBounds();
  if (root) extent.add(root);
  for (const { label, points } of routes) {
    for (const point of [label.from, label.to, ...points]) extent.add({ ...point, w: 0, h: 0 });
  }
  const links: DiagramLink[] = [];
  let crowded = 0;
  const relLabels = rels.map(({ rel, route }, index) => {
    const number = model.isDynamic ? `${index + 1}: ` : '';
    const label = layoutRelLabel(rel, number, labels, smallSize, route.label.room);
    if (label.h === 0) return '';
    const wish = isNarrow ? { x: 0, y: 0 } : { x: offsetOf(rel.offsetX), y: offsetOf(rel.offsetY) };
    const { spot, overlap } = labelSpot(route, label.w, label.h, wish, taken);
    if (overlap > coveredArea) crowded++;
    taken?.add(spot);
    extent.add(spot);
    return drawRelLabel(rel, label, spot, links, options);
  });

  const drawn = newGraphLayers();
  for (const box of inner) {
    const { group, title } = drawBoundary(box, smallSize, links, options);
    drawn.groups += group;
    drawn.titles += title;
  }
  const filledBoxes = filledBoxesOf(inner.map((box) => ({ box, style: styleOf(box.boundary) })));
  for (const { rel, route, startKind, endKind } of rels) {
    const style = compileStyles(rel.lineColor ? [`stroke:${rel.lineColor}`] : []);
    const edge = { id: relId(rel), path: route, startKind, endKind, style };
    const { casing, edge: element } = drawArrowEdge(edge, filledBoxes);
    drawn.casings += casing;
    drawn.edges += element;
  }
  for (const box of shapes) drawn.nodes += drawShapeBox(box, smallSize, links, options);

  const titleWidth = isNarrow ? labelWrapWidth(options) : unwrappedWidth;
  const title = layoutTitle(model.title, measurer, fontSize, titleWidth);
  const frame = frameDrawing(title, titleGap, padding, extent.width, extent.height);
  const place = `translate(${svgNum(frame.dx - extent.left)},${svgNum(frame.dy - extent.top)})`;
  const body =
    `${frame.title}<g transform="${place}">` +
    stackGraphLayers(drawn, '') +
    // A label that finds no free place lies on a shape.
    layer('dravik-edge-labels', relLabels.join(''), ` font-size="${smallSize}"`) +
    '</g>';
  const { width, height } = frame;
  const svg = wrapSvgDocument('c4', width, height, fontSize, options, model, body);
  return { svg, width, height, links, squeezed: grid.squeezed + crowded };
}

const offsetOf = (text = '') =>
  Math.max(-largestOffset, Math.min(largestOffset, Number.parseInt(text, 10) || 0));

function routeRels(
  model: C4Model,
  { shapes, boundaries }: C4Places,
  obstacles: readonly ShapeBox[] | undefined,
  grid: RouteGrid,
): readonly PlacedRel[] {
  const boxes = new Map<C4Shape | C4Boundary | undefined, FormedBox>([
    ...boundaries.slice(1).map((box) => [box.boundary, box] as const),
    ...shapes.map((box) => [box.shape, box] as const),
  ]);
  const ids = new Set(model.rels.map(({ from, to }) => `${from}\0${to}`));
  return model.rels.map((rel) => {
    const { from, to, type } = rel;
    const start = boxes.get(model.elementOf(from));
    const end = boxes.get(model.elementOf(to));
    if (!start || !end) {
      const message = `C4 rel "${from}" -> "${to}" references an unknown shape or boundary`;
      throw new DravikError(message, 'semantic', { type: 'c4' });
    }
    const startKind = type === 'forward' ? 'none' : 'arrow_point';
    const endKind = type === 'back' ? 'none' : 'arrow_point';
    const offset = ids.has(`${to}\0${from}`) ? twinOffset : 0;
    const gaps = { start: arrowInset(startKind), end: arrowInset(endKind) };
    const route = routeRel(start, end, offset, obstacles, grid, gaps);
    return { rel, route, startKind, endKind };
  });
}

function takenBy(shapes: readonly ShapeBox[], rels: readonly PlacedRel[]): TakenArea {
  const taken = new TakenArea(rels.map(({ route }) => route));
  for (const box of shapes) taken.add(box);
  for (const { route, startKind, endKind } of rels) {
    const { sx, sy, ex, ey } = route;
    if (startKind !== 'none') taken.add({ x: sx, y: sy, w: headRoom, h: headRoom });
    if (endKind !== 'none') taken.add({ x: ex, y: ey, w: headRoom, h: headRoom });
  }
  return taken;
}
