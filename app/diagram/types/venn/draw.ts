import { contrastInk } from '../../engine/colours';
import { measurerOf } from '../../engine/measuring';
import { escapeSourceText, svgNum } from '../../engine/svg-text';
import type { Drawing, RenderOptions } from '../../engine/type-module';
import { layoutTitle } from '../../kit/drawing/diagram-titles';
import { frameDrawing, layer } from '../../kit/drawing/drawing-frame';
import { drawLabel } from '../../kit/drawing/label-drawing';
import { pickNarrowLayout, unwrappedWidth } from '../../kit/drawing/responsive-fitting';
import { wrapSvgDocument } from '../../kit/drawing/svg-document';
import { path } from '../../kit/drawing/svg-path';
import { seriesColor } from '../../kit/drawing/theme-variables';
import { layoutVenn, type PlacedRegion } from './layout-model';
import { distanceOf, type Circle } from './lens';
import { unquoteName, type VennModel } from './model';
import { regionOutline } from './outline';
import { regionKey } from './regions';

const titleGap = 12;

export const drawVenn = (model: VennModel, options: RenderOptions): Drawing =>
  pickNarrowLayout(options, (isNarrow) => drawForm(model, options, isNarrow));

function drawForm(model: VennModel, options: RenderOptions, isNarrow: boolean): Drawing {
  const { fontSize = 16, padding = 8 } = options;
  const { circles, regions, bounds } = layoutVenn(model, options, isNarrow);
  const titleText = unquoteName(model.title ?? '');
  const title = layoutTitle(titleText, measurerOf(options), fontSize, unwrappedWidth);
  const frame = frameDrawing(title, titleGap, padding, bounds.width, bounds.height);
  const { width, height, dx, dy } = frame;
  const place = path`translate(${dx - bounds.left},${dy - bounds.top})`;

  const styles = new Map(regions.map(({ key, style }) => [key, style.shape]));
  const overlaps = regions.filter(({ sets, style }) => sets.length > 1 && style.shape);
  // Sets are washes, unless their style says otherwise.
  const opaqueSets = regions.filter(
    ({ sets, style }) => sets.length === 1 && style.shape.includes('fill-opacity:'),
  );
  const painted = [...opaqueSets, ...overlaps];
  const body =
    `${frame.title}<g transform="${place}">` +
    layer(
      'dravik-venn-sets',
      circles
        .map((circle, index) => drawSet(circle, index, styles.get(regionKey([circle.id])) ?? ''))
        .join(''),
    ) +
    layer('dravik-venn-overlaps', overlaps.map(drawOverlap).join('')) +
    layer(
      'dravik-venn-labels',
      regions.map((region) => drawLines(region, painted, fontSize)).join(''),
    ) +
    '</g>';
  const svg = wrapSvgDocument('venn', width, height, fontSize, options, {}, body);
  return { svg, width, height, links: [] };
}

function drawSet({ id, x, y, r }: Circle, index: number, style: string): string {
  const colour = seriesColor(index);
  return (
    `<circle class="dravik-venn-set" data-id="${escapeSourceText(id)}" cx="${svgNum(x)}" cy="${svgNum(y)}"` +
    ` r="${svgNum(r)}" fill="${colour}" fill-opacity="0.2" stroke="${colour}"${style}/>`
  );
}

const idOf = ({ sets }: PlacedRegion) => sets.map(escapeSourceText).join('|');

/** Only an overlap with a style of its own is more than the circles that it lies in. */
function drawOverlap(region: PlacedRegion): string {
  const d = regionOutline(region.circles);
  return (
    d &&
    `<path class="dravik-venn-overlap" data-id="${idOf(region)}" d="${d}" fill="none"${region.style.shape}/>`
  );
}

/** `painted` are the regions on which the usual ink may not read. */
function drawLines(
  region: PlacedRegion,
  painted: readonly PlacedRegion[],
  fontSize: number,
): string {
  const { lines, block } = region;
  const ground = painted.findLast(({ circles }) =>
    circles.every((circle) => distanceOf(circle, block) < circle.r),
  );
  let top = block.y - block.h / 2;
  const texts = lines.map(({ id, label, style }) => {
    const middle = top + label.height / 2;
    top += label.height;
    const ink = contrastInk(ground?.style.shape ?? '', style.text);
    const kind =
      id === undefined
        ? ' class="dravik-label"'
        : ` class="dravik-venn-text" data-id="${escapeSourceText(id)}"`;
    const size = label.size === fontSize ? '' : ` font-size="${svgNum(label.size)}"`;
    const attrs = `${kind}${size}${ink ? ` fill="${ink}"` : ''}${style.text}`;
    return drawLabel(label, block.x, middle, attrs);
  });
  return layer('dravik-venn-region', texts.join(''), ` data-id="${idOf(region)}"`);
}
