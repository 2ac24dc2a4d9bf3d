import type { DiagramConfig } from '../../engine/config';
import type { Drawing, RenderOptions } from '../../engine/type-module';
import { pickAutoDirection } from '../../kit/drawing/responsive-fitting';
import { wrapSvgDocument } from '../../kit/drawing/svg-document';
import type { EventModelDiagram } from './model';
import { drawNarrow } from './narrow';
import { readSizes } from './sizes';
import { drawWide } from './wide';

/** Drawn no smaller than this, the lanes are still read easily, and tell more than a long column. */
const leastScale = 0.8;

/** Draws an event model from left to right; in a narrow place from top to bottom. */
export function renderEventModel(
  model: EventModelDiagram,
  _config: DiagramConfig,
  options: RenderOptions,
): Drawing {
  const sizes = readSizes(options);
  const finish = ({ frame, body }: ReturnType<typeof drawWide>): Drawing => {
    const { width, height } = frame;
    const svg = wrapSvgDocument('eventmodeling', width, height, sizes.base, options, model, body);
    return { svg, width, height, links: [] };
  };
  const wide = finish(drawWide(model, sizes));
  const { maxWidth = 0 } = options;
  if (leastScale * wide.width <= maxWidth) return wide;
  return pickAutoDirection(options, (narrow) =>
    narrow ? finish(drawNarrow(model, sizes, maxWidth)) : wide,
  );
}
