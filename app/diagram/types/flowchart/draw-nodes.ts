import { labelInkAttr } from '../../engine/colours';
import { escapeXml } from '../../engine/svg-text';
import type { DiagramLink, RenderOptions } from '../../engine/type-module';
import { boxAttrs, drawBox, nodePaint } from '../../kit/drawing/box-drawing';
import { iconSvg } from '../../kit/drawing/icon-drawing';
import { drawLabel } from '../../kit/drawing/label-drawing';
import { nodeElement } from '../../kit/shapes/node-element';
import { clickable, internalLink, isInternalLink } from '../../kit/shapes/node-links';
import { allowedImage } from '../../kit/drawing/safe-links';
import { drawShape, shapeHasBody } from '../../kit/shapes/shape-catalogue';
import { circle } from '../../kit/shapes/shape-geometry';
import { cssClassSuffix } from '../../kit/drawing/style-attributes';
import { sanitizeSourceUrl } from '../../kit/keeping/url-cleaning';
import { pictureSize, type NodeDrawing } from './sizes';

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
