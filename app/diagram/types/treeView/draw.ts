import { configSection, type DiagramConfig } from '../../engine/config';
import { measurerOf } from '../../engine/measuring';
import { escapeSourceText, svgNum } from '../../engine/svg-text';
import { StyleBits } from '../../engine/text-style';
import type { Drawing, RenderOptions } from '../../engine/type-module';
import { drawBox } from '../../kit/drawing/box-drawing';
import { layoutTitle } from '../../kit/drawing/diagram-titles';
import { frameDrawing, layer } from '../../kit/drawing/drawing-frame';
import { iconSvg } from '../../kit/drawing/icon-drawing';
import { drawLeftLabel } from '../../kit/drawing/left-labels';
import {
  labelWrapWidth,
  pickNarrowLayout,
  unwrappedWidth,
} from '../../kit/drawing/responsive-fitting';
import { cssClassSuffix, roundedCornersStyle } from '../../kit/drawing/style-attributes';
import { wrapSvgDocument } from '../../kit/drawing/svg-document';
import { ownIcon } from './icons';
import {
  guidePath,
  layoutTree,
  readSettings,
  type TreeViewLayout,
  type TreeViewRow,
} from './layout-model';
import type { TreeViewModel, TreeViewNode } from './model';

const titleGap = 12;
/** How far a highlight reaches beyond its row. */
const highlightMargin = 4;
/** The narrow place that is assumed when the host names none. */
const usualPlace = 320;

export function drawTreeView(
  model: TreeViewModel,
  config: DiagramConfig,
  options: RenderOptions,
): Drawing {
  const { fontSize = 16, padding = 8, maxWidth = 0 } = options;
  const section = configSection(config, 'treeView');
  const settings = readSettings(section);
  const measurer = measurerOf(options);
  const nameStyle = options.monospace?.includes('files') ? StyleBits.monospace : 0;
  const margin = model.entries.some(({ node }) => isHighlighted(node)) ? highlightMargin : 0;
  const place = maxWidth > 0 ? maxWidth : usualPlace;
  const narrowRoom = { place, texts: place - 2 * (padding + highlightMargin) };

  const { frame, layout } = pickNarrowLayout(options, (isNarrow) => {
    const room = isNarrow ? narrowRoom : undefined;
    const tree = layoutTree(model, section, settings, measurer, fontSize, nameStyle, room);
    const titleRoom = isNarrow ? labelWrapWidth(options) : unwrappedWidth;
    const title = layoutTitle(model.title, measurer, fontSize, titleRoom);
    const framed = frameDrawing(title, titleGap, padding, tree.width + 2 * margin, tree.height);
    return { frame: framed, layout: tree, width: framed.width };
  });
  const { width, height, dx, dy } = frame;
  const guides = layout.rows.map((row) => guidePath(row, settings.paddingX)).join('');
  const rows = layout.rows.map((row) => drawRow(row, layout, settings.paddingY, fontSize, options));
  const body =
    `${frame.title}<g transform="translate(${svgNum(dx + margin)},${svgNum(dy)})">` +
    layer(
      'dravik-tree-guides',
      guides && `<path d="${guides}"/>`,
      ` fill="none" stroke="var(--_b)" stroke-width="${svgNum(settings.lineThickness)}"`,
    ) +
    `${rows.join('')}</g>`;
  const svg = wrapSvgDocument('treeView', width, height, fontSize, options, model, body);
  return { svg, width, height, links: [] };
}

const isHighlighted = ({ cssClass = '' }: TreeViewNode) =>
  cssClass.split(/\s+/).includes('highlight');

function drawRow(
  row: TreeViewRow,
  { width, descriptionX }: TreeViewLayout,
  paddingY: number,
  fontSize: number,
  { icons }: RenderOptions,
): string {
  const { node, x, top, height, middle, icon, labelX, label, description } = row;
  const isDirectory = node.nodeType === 'directory';
  const textTop = top + paddingY;
  const highlight = drawBox(
    x - highlightMargin,
    top + 1,
    width - x + 2 * highlightMargin,
    height - 2,
    ` class="dravik-tree-highlight" fill="var(--_c)" fill-opacity="0.14"${roundedCornersStyle}`,
  );
  const find = (name: string) => icons?.(name) || ownIcon(name, node);
  const nameAttrs = ` class="dravik-label"${isDirectory ? ' font-weight="var(--_hw)"' : ''}`;
  const descriptionTop = descriptionX === undefined ? textTop + label.height : textTop;
  const descriptionAttrs = ' class="dravik-tree-description" fill="var(--_m)"';
  return (
    `<g class="dravik-node dravik-tree-${isDirectory ? 'dir' : 'file'}${cssClassSuffix(node.cssClass ?? '')}"` +
    ` data-id="${escapeSourceText(node.name)}">` +
    (isHighlighted(node) ? highlight : '') +
    (icon ? iconSvg(icon, x, middle - fontSize / 2, fontSize, find) : '') +
    drawLeftLabel(label, labelX, textTop, nameAttrs) +
    drawLeftLabel(description, descriptionX ?? labelX, descriptionTop, descriptionAttrs) +
    '</g>'
  );
}
