import { restoreEntityEscapes } from '../../engine/entities';
import { escapeSourceText } from '../../engine/svg-text';
import { StyleBits } from '../../engine/text-style';
import type { DiagramLink, RenderOptions } from '../../engine/type-module';
import { drawBox } from '../../kit/drawing/box-drawing';
import { drawLabel } from '../../kit/drawing/label-drawing';
import type { LabelLayout } from '../../kit/drawing/label-types';
import type { LabelMaker } from '../../kit/drawing/remembered-labels';
import { wrapLink } from '../../kit/drawing/safe-links';
import { compileStyles } from '../../kit/drawing/style-compiler';
import { sanitizeSourceUrl } from '../../kit/keeping/url-cleaning';
import { plateColour } from '../../kit/shapes/edge-label';
import type { Point } from '../../layout/route-points';
import type { C4Rel } from './model';

const sidePadding = 4;

/** What a relation says, over how it does it. */
interface RelLabel {
  readonly text: LabelLayout;
  readonly techn: LabelLayout;
  readonly w: number;
  readonly h: number;
}

/** Lays a label out that wraps at `room`; its height is 0 when there is none. */
export function layoutRelLabel(
  { label = '', techn }: C4Rel,
  number: string,
  labels: LabelMaker,
  size: number,
  room: number,
): RelLabel {
  const text = labels(number + label, false, size, room);
  const below = labels(techn ? `[${techn}]` : '', false, size, room, StyleBits.italic);
  const w = Math.max(text.width, below.width) + 2 * sidePadding;
  return { text, techn: below, w, h: text.height + below.height };
}

export const relId = ({ from, to }: C4Rel): string => `${from}-${to}`;

export function drawRelLabel(
  rel: C4Rel,
  { text, techn, w, h }: RelLabel,
  { x, y }: Point,
  links: DiagramLink[],
  options: RenderOptions,
): string {
  const style = compileStyles(rel.textColor ? [`color:${rel.textColor}`] : []).text;
  const told = rel.descr ? `<title>${escapeSourceText(rel.descr)}</title>` : '';
  const plate = drawBox(x - w / 2, y - h / 2, w, h, ` rx="3" fill="${plateColour(style)}"`);
  const content =
    drawLabel(text, x, y - h / 2 + text.height / 2, style) +
    drawLabel(
      techn,
      x,
      y + h / 2 - techn.height / 2,
      ` class="dravik-c4-techn" fill="var(--_m)"${style}`,
    );
  const linked = withLink(content, rel.link, relId(rel), links, options);
  return `<g class="dravik-edge-label" data-id="${escapeSourceText(relId(rel))}">${told}${plate}${linked}</g>`;
}

/** The content as a link where the author gives one. */
export function withLink(
  content: string,
  link: string | undefined,
  id: string,
  links: DiagramLink[],
  options: RenderOptions,
): string {
  if (!link) return content;
  return wrapLink(content, sanitizeSourceUrl(restoreEntityEscapes(link)), id, links, options);
}
