import { configSection, type DiagramConfig } from '../../engine/config';
import { measurerOf } from '../../engine/measuring';
import { svgNum } from '../../engine/svg-text';
import type { Drawing, RenderOptions } from '../../engine/type-module';
import { layoutTitle } from '../../kit/drawing/diagram-titles';
import { frameDrawing } from '../../kit/drawing/drawing-frame';
import { shrinkToMaxWidth } from '../../kit/drawing/responsive-fitting';
import { wrapSvgDocument } from '../../kit/drawing/svg-document';
import { numberWithin } from '../../kit/keeping/type-settings';
import { MapCanvas } from './canvas';
import { drawFrame } from './frame';
import { drawLinks, drawTrends, placeLinks } from './links';
import type { WardleyMap } from './model';
import { drawNode, drawPipeline } from './nodes';
import { nodeRadius, placeNodes, ringRadius } from './places';
import { drawAccelerator, drawAnnotations, drawNotes } from './remarks';
import { FreeSpots } from './spots';
import { inertiaBar } from './symbols';

const usualWidth = 900;
const usualHeight = 600;
const largestSetting = 1_000_000;
const leastSize = 200;
const mostSize = 10_000;
/** Around the canvas. */
const margin = 48;
const leastWidth = 160;
/** A narrow map is not much lower than a wide one. */
const leastHeightShare = 0.75;
const titleGap = 12;

/** Draws a map; in a narrow place on a smaller canvas. */
export function renderWardleyMap(
  map: WardleyMap,
  config: DiagramConfig,
  options: RenderOptions,
): Drawing {
  const section = configSection(config, 'wardley-beta');
  const { fontSize = 16, padding = 8, icons } = options;
  const fonts = {
    measurer: measurerOf(options),
    icons,
    labelSize: Math.round(fontSize * 0.8125),
    smallSize: Math.round(fontSize * 0.6875),
  };
  const sizeOf = (written: number | undefined, key: string, usual: number) => {
    const size = written ?? numberWithin(section.get(key), usual, 1, largestSetting);
    return Math.max(leastSize, Math.min(size, mostSize)) - 2 * margin;
  };
  const fullWidth = sizeOf(map.size.width, 'width', usualWidth);
  const fullHeight = sizeOf(map.size.height, 'height', usualHeight);
  return shrinkToMaxWidth(options, fullWidth, leastWidth, (width, shrunk) => {
    const height = fullHeight * Math.max(leastHeightShare, width / fullWidth);
    const canvas = new MapCanvas(width, height, shrunk, fonts);
    const content = drawMap(map, section.get('showGrid') === true, canvas);
    const { bounds } = canvas;
    const titleWidth = canvas.fitted(Math.max(80, width));
    const title = layoutTitle(map.title, fonts.measurer, fontSize, titleWidth);
    const frame = frameDrawing(title, titleGap, padding, bounds.width, bounds.height);
    const shift = `translate(${svgNum(frame.dx - bounds.left)},${svgNum(frame.dy - bounds.top)})`;
    const body = `${frame.title}<g transform="${shift}">${content}</g>`;
    const { width: w, height: h } = frame;
    const svg = wrapSvgDocument('wardley', w, h, fontSize, options, map, body);
    return { svg, width: w, height: h, links: [] };
  });
}

function drawMap(map: WardleyMap, showGrid: boolean, canvas: MapCanvas): string {
  const spots = new FreeSpots(canvas.width);
  const frame = drawFrame(map.axes, showGrid, canvas, spots);
  const { placed, pipelines } = placeNodes(map, canvas);
  const links = placeLinks(map, placed, canvas);
  for (const link of links) spots.addLine(link);
  for (const { box } of pipelines) {
    spots.addBox(box);
    canvas.bounds.add(box);
  }
  for (const node of placed.values()) {
    if (node.node.kind === 'anchor') continue;
    const size = 2 * (node.node.strategy ? ringRadius : nodeRadius);
    spots.addBox({ x: node.x, y: node.y, w: size, h: size });
    const bar = inertiaBar(node);
    if (bar) spots.addBox(bar);
  }
  // Labels look for their places last, between everything that has one.
  const trends = drawTrends(map, placed, canvas, spots);
  const annotations = drawAnnotations(map, frame.bottom, canvas, spots);
  const accelerators = map.accelerators
    .map((each) => drawAccelerator(each, canvas, spots))
    .join('');
  const notes = drawNotes(map, canvas, spots);
  const nodes = Array.from(placed.values(), (node) => drawNode(node, canvas, spots)).join('');
  return (
    frame.svg +
    pipelines.map(drawPipeline).join('') +
    drawLinks(links, canvas, spots) +
    trends +
    nodes +
    annotations +
    notes +
    accelerators
  );
}
