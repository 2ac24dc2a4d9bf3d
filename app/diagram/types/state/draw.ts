import { labelInkAttr } from '../../engine/colours';
import { configSection, type DiagramConfig } from '../../engine/config';
import { measurerOf } from '../../engine/measuring';
import { svgNum } from '../../engine/svg-text';
import type { DiagramLink, Drawing, RenderOptions } from '../../engine/type-module';
import { drawBox, groupPaint, nodePaint } from '../../kit/drawing/box-drawing';
import { layer } from '../../kit/drawing/drawing-frame';
import { drawLabel } from '../../kit/drawing/label-drawing';
import { rememberLabels } from '../../kit/drawing/remembered-labels';
import { pickDirection, pickNarrowLayout } from '../../kit/drawing/responsive-fitting';
import { cssClassSuffix, withoutFontSize } from '../../kit/drawing/style-attributes';
import { wrapSvgDocument } from '../../kit/drawing/svg-document';
import { path } from '../../kit/drawing/svg-path';
import { lengthSetting, textOr } from '../../kit/keeping/type-settings';
import { foldedNote } from '../../kit/shapes/folded-note';
import { frameGraph } from '../../kit/shapes/graph-frame';
import { newGraphLayers, stackGraphLayers, type GraphLayers } from '../../kit/shapes/graph-layers';
import { indexRouteXs, type RouteXs } from '../../kit/shapes/group-titles';
import { groupElement, nodeElement } from '../../kit/shapes/node-element';
import { clickable } from '../../kit/shapes/node-links';
import { drawShape } from '../../kit/shapes/shape-catalogue';
import { circle, strokes } from '../../kit/shapes/shape-geometry';
import { drawTitle, filledBoxesOf, inkAround, outerFirst } from '../../kit/shapes/titled-group';
import { compoundLayout } from '../../layout/compound-layout';
import { DrawingBounds } from '../../layout/drawing-bounds';
import type { FilledBox } from '../../layout/group-ink';
import { arrowInset } from '../../layout/markers';
import { normalizeDirection, type CompoundEdge } from '../../layout/records';
import { arrange } from './arrangement';
import type { StateGraph } from './graph';
import type { StateModel } from './model';
import { drawRegionDividers } from './regions';
import { lineGap, measureStates, type BuildSettings, type StateItem } from './sizes';
import { directionOf } from './tree';
import { drawTransitions } from './transitions';

const corners = 10;
const noteFold = 8;
const titleClearance = 6;

/** What a source says, and what is drawn of it. */
export interface StateDiagram {
  readonly model: StateModel;
  readonly graph: StateGraph;
}

/** Draws a state diagram; in a narrow place from top to bottom or closer together, when that makes it narrower. */
export function renderStateDiagram(
  { model, graph }: StateDiagram,
  config: DiagramConfig,
  options: RenderOptions,
): Drawing {
  const { fontSize = 16 } = options;
  const shared = {
    section: configSection(config, 'state'),
    options,
    labels: rememberLabels(measurerOf(options)),
    fontSize,
    smallSize: Math.round(fontSize * 0.875),
    curve: textOr(configSection(config, 'flowchart').get('curve'), undefined),
  };
  return pickDirection(options, normalizeDirection(directionOf(model.tree)), (direction) =>
    pickNarrowLayout(options, (compact) => draw(model, graph, { ...shared, direction, compact })),
  );
}

function draw(model: StateModel, graph: StateGraph, settings: BuildSettings): Drawing {
  const { section, options, fontSize, smallSize, direction, compact, curve } = settings;
  const { icons } = options;
  const items = measureStates(graph, settings);
  const transitions = arrange(graph, items, settings);
  const boxes = items.map(({ box }) => box);
  const lines = transitions.map(({ box }) => box);
  compoundLayout(boxes, lines, direction, {
    nodeSep: lengthSetting(section, 'nodeSpacing', 40) * (compact ? 0.5 : 1),
    edgeSep: compact ? 10 : 16,
    rankSep: lengthSetting(section, 'rankSpacing', 44) * (compact ? 0.75 : 1),
    portSep: 20,
    tracks: curve?.startsWith('step') ?? false,
    straight: curve === 'linear',
    headRoom: arrowInset('arrow_point'),
  });
  const bounds = boundsOf(items, lines);
  const frame = frameGraph(model.title, items, transitions, bounds, settings);

  const routeXs: RouteXs = new Map();
  for (const { route } of lines) indexRouteXs(routeXs, route.slice(1, -1));
  const links: DiagramLink[] = [];
  const layers = newGraphLayers();
  const filledBoxes = drawComposites(layers, items, routeXs, links, options);
  let notes = '';
  for (const item of items) {
    if (item.kind === 'note') notes += drawNote(item, smallSize, options);
    else if (!item.box.isGroup && item.node) layers.nodes += drawState(item, settings, links);
  }
  layers.nodes += notes;
  drawTransitions(layers, transitions, items, filledBoxes, curve, icons);
  const body = frame.title + stackGraphLayers(layers, ` font-size="${smallSize}"`);
  const { width, height } = frame;
  const svg = wrapSvgDocument('state', width, height, fontSize, options, model, body);
  return { svg, width, height, links };
}

/** What is drawn. Room for loops was made on both sides of a state, but is used only on the right or below. */
function boundsOf(items: readonly StateItem[], edges: readonly CompoundEdge[]): DrawingBounds {
  const bounds = new DrawingBounds();
  for (const { box, w, h } of items) {
    const [spareWidth, spareHeight] = box.isGroup ? [0, 0] : [(box.w - w) / 2, (box.h - h) / 2];
    bounds.add({
      x: box.x + spareWidth / 2,
      y: box.y + spareHeight / 2,
      w: box.w - spareWidth,
      h: box.h - spareHeight,
    });
  }
  for (const edge of edges) if (edge.src !== edge.dst) bounds.addEdge(edge);
  return bounds;
}

/** Draws all composite states with the lines between their regions, and returns those with a fill. */
function drawComposites(
  layers: GraphLayers,
  items: readonly StateItem[],
  routeXs: RouteXs,
  links: DiagramLink[],
  options: RenderOptions,
): readonly FilledBox[] {
  const composites = outerFirst(items).filter(({ kind }) => kind === 'composite');
  let dividers = '';
  for (const item of composites) {
    const { box, titleHeight, node } = item;
    const [left, top] = [box.x - box.w / 2, box.y - box.h / 2];
    const [right, bottom] = [left + box.w, top + box.h];
    const { group, title } = drawComposite(item, items, routeXs, links, options);
    layers.groups += group;
    layers.titles += title;
    if (!node?.isParted) continue;
    const regions = items.filter(
      (inner) => inner.kind === 'region' && items[inner.box.parent] === item,
    );
    const content = { left, top: top + titleHeight, right, bottom };
    dividers += drawRegionDividers(
      regions.map((region) => region.box),
      content,
    );
  }
  const dashes = ' stroke-dasharray="4 4" fill="none" stroke="var(--_b)"';
  layers.groups += layer('dravik-dividers', dividers, dashes);
  return filledBoxesOf(composites);
}

/** A composite state has its title in a band above its content. */
function drawComposite(
  item: StateItem,
  items: readonly StateItem[],
  routeXs: RouteXs,
  links: DiagramLink[],
  options: RenderOptions,
) {
  const { node, style, label, box, titleHeight } = item;
  const id = node?.id ?? '';
  const [left, top] = [box.x - box.w / 2, box.y - box.h / 2];
  const paint = ` rx="${corners}"${groupPaint(style.shape, inkAround(item, items))}`;
  let content = drawBox(left, top, box.w, box.h, paint);
  let title = '';
  if (titleHeight > 0) {
    const band = path`M${left},${top + titleHeight}H${left + box.w}`;
    const x = titlePlace(item, routeXs);
    const titled = { id, box, style, label };
    const drawn = drawTitle(titled, x, top + titleHeight / 2, items, routeXs, options.icons);
    content += strokes(band, ` stroke="var(--_b)"${style.line}`) + drawn.inside;
    title = drawn.above;
  }
  const classes = ` dravik-state-composite${cssClassSuffix(node?.classes.join(' ') ?? '')}`;
  const linked = clickable(content, clickOf(item), links, options);
  return { group: groupElement(classes, id, linked), title };
}

/** In the middle, at the left or at the right: where no transition comes near. */
function titlePlace({ box, label }: StateItem, routeXs: RouteXs): number {
  const half = label.width / 2;
  const side = box.w / 2 - box.padX - half;
  const xs = (routeXs.get(Math.round(box.y - box.h / 2)) ?? []).filter(
    (x) => Math.abs(x - box.x) < box.w / 2,
  );
  let best = box.x;
  let mostRoom = -Infinity;
  for (const place of [box.x, box.x - side, box.x + side]) {
    const room = xs.reduce((least, x) => Math.min(least, Math.abs(x - place) - half), Infinity);
    if (room >= titleClearance) return place;
    if (room <= mostRoom + 0.5) continue;
    best = place;
    mostRoom = room;
  }
  return best;
}

const clickOf = ({ node }: StateItem) => ({
  id: node?.id ?? '',
  link: node?.record.link,
  linkTarget: '_blank',
  tooltip: node?.record.tooltip,
});

function drawNote(
  { node, label, w, h, box }: StateItem,
  size: number,
  options: RenderOptions,
): string {
  const line = ' stroke="var(--_b)"';
  const sheet = foldedNote(w, h, noteFold, ` fill="var(--_bg)"${line}`, line);
  const attrs = ` class="dravik-label" font-size="${size}" fill="var(--_m)"`;
  const content = sheet + drawLabel(label, 0, 0, attrs, options.icons);
  return nodeElement('dravik-note', node?.id ?? '', box.x, box.y, content);
}

function drawState(item: StateItem, settings: BuildSettings, links: DiagramLink[]): string {
  const { node, kind, box } = item;
  const shape = signs.get(kind)?.(item) ?? drawBoxOf(item, settings);
  const content = clickable(shape, clickOf(item), links, settings.options);
  const kindClass = kind === 'state' ? 'dravik-state' : `dravik-state-${kind}`;
  const classes = kindClass + cssClassSuffix(node?.classes.join(' ') ?? '');
  return nodeElement(classes, node?.id ?? '', box.x, box.y, content);
}

const ink = ' fill="var(--_l)"';

const drawBar = ({ w, h, style }: StateItem) =>
  drawBox(-w / 2, -h / 2, w, h, ` rx="2"${ink}${style.shape}`);

/** The states that are signs without a text. */
const signs: ReadonlyMap<StateItem['kind'], (item: StateItem) => string> = new Map([
  ['start', ({ w, style }) => circle(w / 2, ink + style.shape)],
  [
    'end',
    ({ style }) =>
      circle(8.5, ` fill="var(--_bg)" stroke="var(--_l)"${style.line}`) +
      circle(5, ink + style.shape),
  ],
  ['fork', drawBar],
  ['join', drawBar],
  ['choice', ({ shape, w, h, style }) => drawShape(shape, w, h, nodePaint(style.shape), '')],
]);

/** A state with its name; more descriptions stand under a line. */
function drawBoxOf(item: StateItem, { smallSize, options }: BuildSettings): string {
  const { style, w, h, label, lines } = item;
  const textInk = labelInkAttr(style);
  const nameBottom = 10 - h / 2 + label.height;
  const attrs = ` class="dravik-label"${textInk}${style.text}`;
  const paint = ` rx="${svgNum(Math.min(corners, h / 2))}"${nodePaint(style.shape)}`;
  const content =
    drawBox(-w / 2, -h / 2, w, h, paint) +
    drawLabel(label, 0, nameBottom - label.height / 2, attrs, options.icons);
  if (lines.length === 0) return content;
  const lineAttrs =
    ` class="dravik-state-description" font-size="${smallSize}"` +
    textInk +
    withoutFontSize(style.text);
  let y = nameBottom + lineGap;
  const descriptions = lines.map((line) => {
    y += line.height;
    return drawLabel(line, 0, y - line.height / 2, lineAttrs, options.icons);
  });
  const rule = path`M${-w / 2},${nameBottom + lineGap / 2 - 1}H${w / 2}`;
  return content + strokes(rule, ` stroke="var(--_b)"${style.line}`) + descriptions.join('');
}
