import { fillOf, hasVisibleFill, labelInkAttr } from '../../engine/colours';
import { escapeSourceText } from '../../engine/svg-text';
import type { DiagramLink, RenderOptions } from '../../engine/type-module';
import { drawBox } from '../../kit/drawing/box-drawing';
import { drawLabel } from '../../kit/drawing/label-drawing';
import { drawLeftLabel } from '../../kit/drawing/left-labels';
import { withRoundedCorners } from '../../kit/drawing/style-attributes';
import { compileNodeStyles, type CompiledStyle } from '../../kit/drawing/style-compiler';
import { groupElement, nodeElement } from '../../kit/shapes/node-element';
import { drawShape } from '../../kit/shapes/shape-catalogue';
import type { C4Boundary, C4Shape } from './model';
import { capOf } from './outlines';
import { descriptionGap, titleTop, type BoundaryBox, type ShapeBox } from './place';
import { withLink } from './rel-labels';

export function styleOf({ bgColor, borderColor, fontColor }: C4Shape | C4Boundary): CompiledStyle {
  const declarations = [
    bgColor && `fill:${bgColor}`,
    borderColor && `stroke:${borderColor}`,
    fontColor && `color:${fontColor}`,
  ];
  return compileNodeStyles(declarations.filter((declaration) => declaration !== undefined));
}

const muted = 'var(--_m)';
const heading = ' font-weight="var(--_hw)"';

/** Draws a boundary. Its title is drawn apart, over the lines and on a plate, when one runs through it. */
export function drawBoundary(
  box: BoundaryBox,
  smallSize: number,
  links: DiagramLink[],
  options: RenderOptions,
): { readonly group: string; readonly title: string } {
  const { boundary, x, y, w, h, title } = box;
  const style = styleOf(boundary);
  const dashes = boundary.isNode ? '' : ' stroke-dasharray="6 4"';
  const paint = withRoundedCorners(` fill="none" stroke="var(--_b)"${dashes}${style.shape}`);
  const small = ` font-size="${smallSize}"${labelInkAttr(style, muted)}${style.text}`;
  const attrs = [
    ` class="dravik-cluster-label"${heading}${labelInkAttr(style)}${style.text}`,
    ` class="dravik-c4-type"${small}`,
    ` class="dravik-c4-descr"${small}`,
  ];
  let top = y - h / 2 + titleTop;
  let texts = '';
  for (const [index, label] of box.labels.entries()) {
    texts += drawLeftLabel(label, x - w / 2 + title.x, top, attrs[index] ?? '');
    top += label.height;
  }
  texts = withLink(texts, boundary.link, boundary.alias, links, options);
  const frame = drawBox(x - w / 2, y - h / 2, w, h, paint);
  const classes = boundary.isNode ? ' dravik-c4-node' : ' dravik-c4-boundary';
  const group = groupElement(classes, boundary.alias, frame + (title.isCrossed ? '' : texts));
  if (!title.isCrossed) return { group, title: '' };
  const plate = drawBox(
    x - w / 2 + title.x - 4,
    y - h / 2 + titleTop,
    box.headWidth + 8,
    top - y + h / 2 - titleTop,
    ` rx="3" fill="${groundOf(boundary)}"`,
  );
  const id = escapeSourceText(boundary.alias);
  return { group, title: `<g class="dravik-cluster-title" data-id="${id}">${plate}${texts}</g>` };
}

/** The fill that one sees in a boundary: its own, or that of the next one around it. */
function groundOf(boundary: C4Boundary | undefined): string {
  if (!boundary) return 'var(--_bg)';
  const { shape } = styleOf(boundary);
  return (hasVisibleFill(shape) && fillOf(shape)?.trim()) || groundOf(boundary.parent);
}

/** Draws a shape with all that it says. */
export function drawShapeBox(
  box: ShapeBox,
  smallSize: number,
  links: DiagramLink[],
  options: RenderOptions,
): string {
  const { shape, form, x, y, w, h, dy, textHeight } = box;
  const { kind, alias, link } = shape;
  const isExternal = kind.startsWith('external');
  const style = styleOf(shape);
  const line = ` stroke="var(--_b)"${isExternal ? ' stroke-dasharray="4 3"' : ''}`;
  const fill = ` fill="var(${isExternal ? '--_bg' : '--_s'})"`;
  const body = drawShape(form, w, h, fill + line + style.shape, line + style.line);

  const ink = labelInkAttr(style) + style.text;
  const faint = labelInkAttr(style, muted) + style.text;
  const attrs = [
    ` class="dravik-c4-type" font-size="${box.labels[0].size}"${faint}`,
    ` class="dravik-label"${heading}${ink}`,
    ` class="dravik-c4-techn" font-size="${smallSize}"${faint}`,
    ` class="dravik-c4-descr" font-size="${smallSize}"${ink}`,
  ];
  const middle = form === 'h-cyl' ? -capOf(box) / 2 : 0;
  let top = dy - textHeight / 2;
  let texts = '';
  for (const [index, label] of box.labels.entries()) {
    if (index === 3) top += descriptionGap;
    texts += drawLabel(label, middle, top + label.height / 2, attrs[index] ?? '');
    top += label.height;
  }
  const classes = `dravik-shape-${form} dravik-c4-${kind}${isExternal ? ' dravik-c4-external' : ''}`;
  return nodeElement(classes, alias, x, y, withLink(body + texts, link, alias, links, options));
}
