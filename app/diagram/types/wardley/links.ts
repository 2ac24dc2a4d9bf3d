import { escapeSourceText } from '../../engine/svg-text';
import { layer } from '../../kit/drawing/drawing-frame';
import type { LabelLayout } from '../../kit/drawing/label-types';
import { path } from '../../kit/drawing/svg-path';
import { edgeElement, edgesLayerAttrs } from '../../kit/shapes/edge-element';
import { drawEdgeLabel } from '../../kit/shapes/edge-label';
import { circle } from '../../kit/shapes/shape-geometry';
import { arrowHead, arrowInset } from '../../layout/markers';
import type { Point } from '../../layout/route-points';
import type { MapCanvas } from './canvas';
import type { WardleyLink, WardleyMap } from './model';
import { nodeRadius, reachOf, type PlacedNode } from './places';
import type { FreeSpots, Segment } from './spots';

const inset = arrowInset('arrow_point');
const labelWrap = 200;
const labelGap = 5;
const targetGap = 2;

/** A link between the outlines of its nodes. */
interface PlacedLink extends Segment {
  readonly link: WardleyLink;
  /** Of length 1. */
  readonly way: Point;
}

const moved = ({ x, y }: Point, way: Point, distance: number): Point => ({
  x: x + way.x * distance,
  y: y + way.y * distance,
});

/** The links that can be seen: their ends are there and far enough apart. */
export function placeLinks(
  { links, pipelines }: WardleyMap,
  nodes: ReadonlyMap<string, PlacedNode>,
  { fonts }: MapCanvas,
): readonly PlacedLink[] {
  const parents = new Map(
    pipelines.map(({ nodeId, componentIds }) => [nodeId, new Set(componentIds)]),
  );
  return links.flatMap((link): readonly PlacedLink[] => {
    const source = nodes.get(link.source);
    const target = nodes.get(link.target);
    if (!source || !target || source === target) return [];
    if (parents.get(link.target)?.has(link.source)) return [];
    const distance = Math.hypot(target.x - source.x, target.y - source.y);
    if (distance < 0.01) return [];
    const way = { x: (target.x - source.x) / distance, y: (target.y - source.y) / distance };
    const start = reachOf(source, way, fonts.labelSize);
    const end = reachOf(target, way, fonts.labelSize);
    if (start + end >= distance) return [];
    return [{ link, way, from: moved(source, way, start), to: moved(target, way, -end) }];
  });
}

/** Draws the links, and their labels over them. */
export function drawLinks(links: readonly PlacedLink[], canvas: MapCanvas, spots: FreeSpots) {
  const { smallSize, icons } = canvas.fonts;
  const edges = links.map(drawLink).join('');
  const labels = links.map(({ link, from, to, way }) => {
    const label = canvas.layout(link.label, smallSize + 1, labelWrap);
    if (label.height === 0) return '';
    const { x, y } = spots.take(besideLine(from, to, way, label));
    canvas.bounds.add({ x, y, w: label.width, h: label.height });
    return drawEdgeLabel(idOf(link), label, x, y, ' fill="var(--_m)"', icons);
  });
  return (
    layer('dravik-edges', edges, edgesLayerAttrs) +
    layer('dravik-edge-labels', labels.join(''), ` font-size="${smallSize + 1}"`)
  );
}

const idOf = ({ source, target }: WardleyLink) => `${source}-${target}`;

/** Above or below the middle of a line, or further along it. */
function besideLine(from: Point, to: Point, way: Point, label: LabelLayout) {
  const { width: w, height: h } = label;
  const up = way.x >= 0 ? 1 : -1;
  const normal = { x: way.y * up, y: -way.x * up };
  const distance = labelGap + (Math.abs(normal.x) * w) / 2 + (Math.abs(normal.y) * h) / 2;
  const spot = (share: number, side: number) => ({
    x: from.x + (to.x - from.x) * share + normal.x * distance * side,
    y: from.y + (to.y - from.y) * share + normal.y * distance * side,
    w,
    h,
  });
  return [
    spot(0.5, 1),
    spot(0.5, -1),
    spot(0.3, 1),
    spot(0.3, -1),
    spot(0.7, 1),
    spot(0.7, -1),
  ] as const;
}

function drawLink({ link, from, to, way }: PlacedLink): string {
  const { flow, dashed } = link;
  const hasEnd = flow === 'forward' || flow === 'bidirectional';
  const hasStart = flow === 'backward' || flow === 'bidirectional';
  const start = hasStart ? moved(from, way, inset) : from;
  const end = hasEnd ? moved(to, way, -inset) : to;
  const ink = 'var(--_l)';
  return edgeElement({
    classes: dashed ? ' dravik-wardley-dashed' : '',
    id: idOf(link),
    d: path`M${start.x},${start.y}L${end.x},${end.y}`,
    markers:
      (hasStart ? arrowHead('arrow_point', from.x, from.y, -way.x, -way.y, ink) : '') +
      (hasEnd ? arrowHead('arrow_point', to.x, to.y, way.x, way.y, ink) : ''),
    dash: dashed ? '6 6' : undefined,
  });
}

/** Where components will evolve to: a dashed arrow to an empty circle. */
export function drawTrends(
  { trends }: WardleyMap,
  nodes: ReadonlyMap<string, PlacedNode>,
  canvas: MapCanvas,
  spots: FreeSpots,
): string {
  const drawn = trends.map(({ nodeId, target }) => {
    const node = nodes.get(nodeId);
    if (!node) return '';
    const to = canvas.pointAt(target);
    const distance = Math.hypot(to.x - node.x, to.y - node.y);
    const way = { x: (to.x - node.x) / distance || 0, y: (to.y - node.y) / distance || 0 };
    const reach = distance > 0 ? reachOf(node, way, canvas.fonts.labelSize) : 0;
    const size = 2 * nodeRadius;
    spots.addBox({ ...to, w: size, h: size });
    canvas.bounds.add({ ...to, w: size, h: size });
    let arrow = '';
    if (distance > reach + nodeRadius + 4) {
      const tip = moved(to, way, -nodeRadius - targetGap);
      const start = moved(node, way, reach);
      const end = moved(tip, way, -inset);
      spots.addLine({ from: start, to });
      arrow =
        `<path d="${path`M${start.x},${start.y}L${end.x},${end.y}`}" stroke-dasharray="4 4"/>` +
        arrowHead('arrow_point', tip.x, tip.y, way.x, way.y, 'var(--_c)');
    }
    const ring = circle(nodeRadius, ' fill="var(--_bg)"', to.x, to.y);
    return `<g class="dravik-wardley-trend" data-id="${escapeSourceText(nodeId)}">${arrow}${ring}</g>`;
  });
  return layer('dravik-wardley-trends', drawn.join(''), ' fill="none" stroke="var(--_c)"');
}
