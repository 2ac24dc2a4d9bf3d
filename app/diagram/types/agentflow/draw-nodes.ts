import { labelInkAttr } from '../../engine/colours';
import type { DiagramLink, RenderOptions } from '../../engine/type-module';
import { drawBox } from '../../kit/drawing/box-drawing';
import { drawLabel } from '../../kit/drawing/label-drawing';
import {
  cssClassSuffix,
  declaresFill,
  withRoundedCorners,
} from '../../kit/drawing/style-attributes';
import type { CompiledStyle } from '../../kit/drawing/style-compiler';
import { path } from '../../kit/drawing/svg-path';
import { seriesColor } from '../../kit/drawing/theme-variables';
import { placeGroupTitle, type RouteXs } from '../../kit/shapes/group-titles';
import { groupElement, nodeElement } from '../../kit/shapes/node-element';
import { clickable, internalLink, isInternalLink } from '../../kit/shapes/node-links';
import { drawShape } from '../../kit/shapes/shape-catalogue';
import { circle, strokes } from '../../kit/shapes/shape-geometry';
import { drawTitle, inkAround } from '../../kit/shapes/titled-group';
import type { NodeDrawing } from '../flowchart/sizes';
import { kindLooks, type AgentKind } from './kinds';

const titleMargin = 8;
const flowOpacity = 0.06;
const nodeOpacity = 0.14;

/** A wash in the colour of a kind, unless the author sets a fill. */
function paintOf(kind: AgentKind, opacity: number, { shape }: CompiledStyle): string {
  const colour = seriesColor(kindLooks[kind].series);
  const share = declaresFill(shape) ? '' : ` fill-opacity="${opacity}"`;
  return ` fill="${colour}"${share} stroke="${colour}"${shape}`;
}

/** A flow around its nodes, with its title inside it or above all edges. */
export function drawFlow(
  drawing: NodeDrawing,
  nodes: readonly NodeDrawing[],
  routeXs: RouteXs,
  { icons }: RenderOptions,
): { readonly group: string; readonly title: string } {
  const { node, style, label, box } = drawing;
  const [left, top] = [box.x - box.w / 2, box.y - box.h / 2];
  const x = placeGroupTitle(box, label.width, routeXs, box.padX);
  const y = top + titleMargin + label.height / 2;
  const titled = { id: node.id, box, style, label };
  const { inside, above } = drawTitle(titled, x, y, nodes, routeXs, icons, 'var(--_m)');
  const paint = withRoundedCorners(paintOf('flow', flowOpacity, style));
  const classes = ` dravik-flow${cssClassSuffix(node.cssClasses)}`;
  const content = drawBox(left, top, box.w, box.h, paint) + inside;
  return { group: groupElement(classes, node.id, content), title: above };
}

/** A node, or a collapsed flow, in its place; notes its links. */
export function drawAgentNode(
  drawing: NodeDrawing,
  nodes: readonly NodeDrawing[],
  kind: AgentKind,
  links: DiagramLink[],
  options: RenderOptions,
): string {
  const { node, style, label, shape, w, h, dy, box } = drawing;
  const isFlow = kind === 'flow';
  const line = ` stroke="${seriesColor(kindLooks[kind].series)}"${style.line}`;
  const body = isFlow
    ? drawCollapsedFlow(w, h, style, line)
    : drawShape(shape, w, h, paintOf(kind, nodeOpacity, style), line);
  // A wash lets the author's fill around it through.
  const ink = labelInkAttr(style, inkAround(drawing, nodes));
  let text = drawLabel(label, 0, dy, ` class="dravik-label"${ink}${style.text}`, options.icons);
  const classes = cssClassSuffix(node.cssClasses);
  if (text && isInternalLink(classes)) {
    text = internalLink(text, node.label, node.id, links, options);
  }
  const { link, linkTarget } = node.vertex ?? {};
  const click = { id: node.id, link, linkTarget, tooltip: node.tooltip };
  const content = clickable(body + text, click, links, options);
  const looks = isFlow ? 'dravik-shape-collapsed' : `dravik-shape-${shape} dravik-kind-${kind}`;
  return nodeElement(looks + classes, node.id, box.x, box.y, content);
}

/** Three dots under a dashed line stand for what it holds. */
function drawCollapsedFlow(w: number, h: number, style: CompiledStyle, line: string): string {
  const barY = h / 2 - 16;
  const bar = path`M${10 - w / 2},${barY}H${w / 2 - 10}`;
  const dots = [-9, 0, 9].map((x) => circle(1.75, '', x, barY + 8)).join('');
  return (
    drawBox(-w / 2, -h / 2, w, h, withRoundedCorners(paintOf('flow', flowOpacity, style))) +
    strokes(bar, `${line} stroke-dasharray="3 3"`) +
    `<g class="dravik-collapsed-mark" fill="${seriesColor(kindLooks.flow.series)}">${dots}</g>`
  );
}
