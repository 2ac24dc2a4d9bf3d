import { labelInkAttr } from '../../engine/colours';
import { escapeSourceText, escapeXml } from '../../engine/svg-text';
import type { DiagramLink, RenderOptions } from '../../engine/type-module';
import { boxAttrs, drawBox, drawGroupBox, nodePaint } from '../../kit/drawing/box-drawing';
import {
  drawGroupTitle,
  placeGroupTitle,
  titleHitsEdge,
  type RouteXs,
} from '../../kit/shapes/group-titles';
import { iconSvg } from '../../kit/drawing/icon-drawing';
import { drawLabel } from '../../kit/drawing/label-drawing';
import { groupElement, nodeElement } from '../../kit/shapes/node-element';
import { clickable, internalLink, isInternalLink } from '../../kit/shapes/node-links';
import { allowedImage } from '../../kit/drawing/safe-links';
import { drawShape, shapeHasBody } from '../../kit/shapes/shape-catalogue';
import { circle } from '../../kit/shapes/shape-geometry';
import { cssClassSuffix } from '../../kit/drawing/style-attributes';
import { sanitizeSourceUrl } from '../../kit/keeping/url-cleaning';
import { pictureSize, type NodeDrawing } from './sizes';

const titleMargin = 8;
const iconShare = 0.6;

/** Draws a vertex in its place and notes its links. */
export function drawVertex(
  drawing: NodeDrawing,
  links: DiagramLink[],
  options: RenderOptions,
): string {
  const { node, style, label, shape, w, h, dy, box } = drawing;
  const classes = cssClassSuffix(node.cssClasses);
  const picture = drawPicture(drawing, options);
  const body =
    picture ?? drawShape(shape, w, h, nodePaint(style.shape), ` stroke="var(--_b)"${style.line}`);
  const ink = picture === undefined && shapeHasBody(shape) ? labelInkAttr(style) : '';
  let text = drawLabel(label, 0, dy, ` class="dravik-label"${ink}${style.text}`, options.icons);
  if (text && isInternalLink(classes)) {
    text = internalLink(text, node.label, node.id, links, options);
  }
  const { link, linkTarget } = node.vertex ?? {};
  const click = { id: node.id, link, linkTarget, tooltip: node.tooltip };
  const content = clickable(body + text, click, links, options);
  return nodeElement(`dravik-shape-${shape}${classes}`, node.id, box.x, box.y, content);
}

/** The image or icon of a vertex; nothing for those that have a shape. */
function drawPicture(drawing: NodeDrawing, options: RenderOptions): string | undefined {
  const { node, style, label, h } = drawing;
  const size = pictureSize(node);
  if (!size) return undefined;
  const { img, icon = '', pos, constraint } = node.vertex ?? {};
  const height = size.h;
  const top = label.height === 0 ? -height / 2 : pos === 't' ? h / 2 - height : -h / 2;
  if (img) {
    const address = allowedImage(sanitizeSourceUrl(img), options);
    if (address === undefined) return '';
    const fit = constraint === 'on' ? 'xMidYMid meet' : 'none';
    const place = boxAttrs(-size.w / 2, top, size.w, height);
    return `<image href="${escapeXml(address)}"${place} preserveAspectRatio="${fit}"/>`;
  }
  const middle = top + height / 2;
  const side = height * iconShare;
  const paint = nodePaint(style.shape);
  const corners = node.shape === 'iconRounded' ? 8 : 0;
  const frame =
    node.shape === 'icon'
      ? ''
      : node.shape === 'iconCircle'
        ? circle(height / 2, paint, 0, middle)
        : drawBox(-height / 2, top, height, height, ` rx="${corners}"${paint}`);
  return frame + iconSvg(icon, -side / 2, middle - side / 2, side, options.icons);
}

/** Draws a group. Its title is drawn apart, over the edges, when one runs through it. */
export function drawGroup(
  drawing: NodeDrawing,
  nodes: readonly { readonly parent: number }[],
  routeXs: RouteXs,
  { icons }: RenderOptions,
): { readonly group: string; readonly title: string } {
  const { node, style, label, box } = drawing;
  const muted = 'var(--_m)';
  const x = placeGroupTitle(box, label.width, routeXs, box.padX);
  const y = box.y - box.h / 2 + titleMargin + label.height / 2;
  const isCrossed = titleHitsEdge(box, label.width, x, routeXs);
  const ink = isCrossed ? ` fill="${muted}"` : labelInkAttr(style, muted);
  const attrs = ` class="dravik-cluster-label"${ink}${style.text}`;
  const frame = drawGroupBox(box, style.shape);
  const classes = cssClassSuffix(node.cssClasses);
  if (!isCrossed) {
    const title = drawLabel(label, x, y, attrs, icons);
    return { group: groupElement(classes, node.id, frame + title), title: '' };
  }
  const id = escapeSourceText(node.id);
  return {
    group: groupElement(classes, node.id, frame),
    title: drawGroupTitle(label, x, y, attrs, id, nodes, box.seq, icons),
  };
}
