import { measurerOf } from '../../engine/measuring';
import type { RenderOptions } from '../../engine/type-module';
import { translateLayout } from '../../layout/compound-layout';
import type { DrawingBounds } from '../../layout/drawing-bounds';
import type { CompoundEdge, CompoundNode } from '../../layout/records';
import { layoutTitle } from '../drawing/diagram-titles';
import { frameDrawing, type DrawingFrame } from '../drawing/drawing-frame';
import { labelWrapWidth, unwrappedWidth } from '../drawing/responsive-fitting';

const titleGap = 12;

/**
 * Moves a graph that was laid out, and takes up `bounds`, to its place under its title. `dx` and `dy` tell how far, for what
 * else moves with it.
 */
export function frameGraph(
  title: string | undefined,
  nodes: readonly { readonly box: CompoundNode }[],
  edges: readonly { readonly box: CompoundEdge }[],
  bounds: DrawingBounds,
  settings: {
    readonly options: RenderOptions;
    readonly fontSize: number;
    /** The drawing was too wide: long titles wrap. */
    readonly compact: boolean;
  },
): DrawingFrame {
  const { options, fontSize, compact } = settings;
  const titleWidth = compact ? labelWrapWidth(options) : unwrappedWidth;
  const label = layoutTitle(title, measurerOf(options), fontSize, titleWidth);
  const frame = frameDrawing(label, titleGap, options.padding ?? 8, bounds.width, bounds.height);
  const [dx, dy] = [frame.dx - bounds.left, frame.dy - bounds.top];
  const boxes = nodes.map(({ box }) => box);
  const lines = edges.map(({ box }) => box);
  translateLayout(boxes, lines, dx, dy);
  return { ...frame, dx, dy };
}
