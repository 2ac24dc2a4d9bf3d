import { contrastInk } from '../../engine/colours';
import { configSection, type DiagramConfig } from '../../engine/config';
import { measurerOf } from '../../engine/measuring';
import { escapeSourceText } from '../../engine/svg-text';
import type { Drawing, IconHook, RenderOptions } from '../../engine/type-module';
import { drawBox, groupPaint } from '../../kit/drawing/box-drawing';
import { rewrapByChars } from '../../kit/drawing/character-wrapping';
import { layoutTitle } from '../../kit/drawing/diagram-titles';
import { frameDrawing, layer } from '../../kit/drawing/drawing-frame';
import { drawLabel } from '../../kit/drawing/label-drawing';
import {
  labelWrapWidth,
  pickNarrowLayout,
  unwrappedWidth,
} from '../../kit/drawing/responsive-fitting';
import { withRoundedCorners } from '../../kit/drawing/style-attributes';
import { wrapSvgDocument } from '../../kit/drawing/svg-document';
import { path } from '../../kit/drawing/svg-path';
import { monoFontVar } from '../../kit/drawing/theme-variables';
import { edgesLayerAttrs } from '../../kit/shapes/edge-element';
import { wrapCasings } from '../../layout/casings';
import { balanceGaps } from './balance';
import { Extent } from './extent';
import { fillStyle, Ground, inkAttr } from './ground';
import { drawHead } from './heads';
import type { Lane } from './lanes';
import { labelSource, type LabelSource } from './labels';
import {
  placeAcross,
  planSequence,
  type ActorBox,
  type Across,
  type SequencePlan,
} from './layout-model';
import type { SequenceModel } from './model';
import { SequenceRows } from './rows';
import { readSettings, sizesOf, type SequenceSettings, type SequenceSizes } from './sizes';
import { noColour } from './texts';

const titleGap = 12;
/** Below the upper heads. */
const firstRowGap = 6;
const emptyWidth = 40;

interface Build {
  readonly model: SequenceModel;
  readonly settings: SequenceSettings;
  readonly options: RenderOptions;
  readonly labels: LabelSource;
}

/** Draws a sequence diagram; in a narrow place closer together and with all its labels wrapped. */
export function drawSequence(
  model: SequenceModel,
  config: DiagramConfig,
  options: RenderOptions,
): Drawing {
  const section = configSection(config, 'sequence');
  const settings = readSettings(section);
  const hasMonospaceMessages = options.monospace?.includes('messages') ?? false;
  const labels = labelSource(measurerOf(options), hasMonospaceMessages);
  const build = { model, settings, options, labels };
  return pickNarrowLayout(options, (isNarrow) => {
    const sizes = sizesOf(section, options, isNarrow, model.actors.size);
    const { plan, gaps } = planSequence(model, settings, sizes, labels);
    return isNarrow
      ? drawBalanced(build, plan, gaps)
      : drawPlaced(build, plan, placeAcross(plan, gaps));
  });
}

/**
 * Draws a narrow build with the width that is left over given to the gaps that need it. What only the rows show, such as
 * activations, may make that too wide: then less is given.
 */
function drawBalanced(build: Build, plan: SequencePlan, gaps: readonly number[]): Drawing {
  const limit = Math.floor(build.options.maxWidth ?? 0);
  const across = placeAcross(plan, gaps);
  const room = limit - Math.ceil(across.extent.width + 2 * plan.sizes.padding);
  let reserve = 0;
  let mayProportion = true;
  for (;;) {
    const balanced = balanceGaps(plan, gaps, across, room - reserve, mayProportion);
    const drawing = drawPlaced(build, plan, balanced.across);
    if (!balanced.isBalanced || drawing.width <= limit) return drawing;
    if (!balanced.isProportional) reserve = reserve > 0 ? Infinity : drawing.width - limit;
    mayProportion = false;
  }
}

function drawPlaced(build: Build, plan: SequencePlan, across: Across): Drawing {
  const { model, settings, options, labels } = build;
  const { sizes, columns } = plan;
  const { icons } = options;
  const boxes = plan.boxes.map((box, index): DrawnBox => ({
    ...box,
    span: across.boxSpans[index] ?? new Extent(),
    fill: box.box.fill === noColour ? '' : fillStyle(box.box.fill),
  }));
  const ground = new Ground(across.xs, boxes, icons);

  const titleRoom = Math.max(0, ...boxes.map(({ title }) => title.height && title.height + 4));
  const boxBand = boxes.length > 0 ? sizes.boxMargin + titleRoom : 0;
  const heads = columns.filter(({ createdBy }) => !createdBy).map(({ h }) => h);
  const lifeStart = boxBand + Math.max(0, ...heads);
  const lanes = columns.map((column, index): Lane => ({
    column,
    x: across.xs[index] ?? 0,
    top: lifeStart - column.h,
    lifeStart,
    activations: [],
  }));
  const extent = new Extent(across.extent.left, across.extent.right);
  const rows = new SequenceRows(
    plan,
    across,
    settings,
    lanes,
    ground,
    extent,
    icons,
    lifeStart + firstRowGap,
  );
  rows.draw();

  const headAt = ({ column, x }: Lane, top: number, isFooter: boolean) => {
    const box = boxes.find((other) => other.box === column.actor.box);
    const ink = box && contrastInk(box.fill);
    return drawHead(column.actor, column, x, top, isFooter, ink, icons);
  };
  const footers = settings.mirrorActors ? lanes.filter((lane) => lane.lifeEnd === undefined) : [];
  const footerHeight = Math.max(0, ...footers.map(({ column }) => column.h));
  const bottom = rows.y + footerHeight + (boxes.length > 0 ? sizes.boxMargin : 0);
  const { layers } = rows;
  const { measurer } = labels.texts;
  const titleWidth = sizes.isNarrow ? labelWrapWidth(options) : unwrappedWidth;
  let title = layoutTitle(model.title, measurer, sizes.fontSize, titleWidth);
  if (sizes.isNarrow) title = rewrapByChars(title, measurer, Math.max(120, titleWidth));
  const contentWidth = extent.isEmpty ? emptyWidth : extent.width;
  const frame = frameDrawing(title, titleGap, sizes.padding, contentWidth, bottom);
  const { width, height } = frame;
  const left = extent.isEmpty ? 0 : extent.left;
  const messageFont = ` font-size="${sizes.messageSize}"`;
  const monospace = labels.messages === labels.texts ? '' : ` font-family="${monoFontVar}"`;
  const border = ' stroke="var(--_b)"';
  const content =
    layer(
      'dravik-boxes',
      boxes.map((box) => drawActorBox(box, bottom, sizes, icons)).join(''),
      messageFont,
    ) +
    layer('dravik-rects', layers.rects, ' fill="var(--_a)"') +
    layer(
      'dravik-lifelines',
      lanes.map((lane) => drawLifeline(lane, rows.y)).join(''),
      ` fill="none"${border}`,
    ) +
    layer('dravik-activations', layers.activations, ` fill="var(--_s)"${border}`) +
    layer('dravik-frames', layers.frames, messageFont + border) +
    wrapCasings(layers.casings) +
    layer('dravik-edges', layers.edges, edgesLayerAttrs) +
    layer('dravik-destroys', layers.destroys, `${edgesLayerAttrs} stroke-width="1.5"`) +
    layer('dravik-edge-labels', layers.labels, messageFont + monospace) +
    layer('dravik-notes', layers.notes, `${messageFont} fill="var(--_a)"${border}`) +
    layer(
      'dravik-nodes',
      footers.map((lane) => headAt(lane, rows.y, true)).join('') +
        lanes.map((lane) => headAt(lane, lane.top, false)).join(''),
    );
  const place = path`translate(${frame.dx - left},${frame.dy})`;
  const body = `${frame.title}<g transform="${place}">${content}</g>`;
  const svg = wrapSvgDocument('sequence', width, height, sizes.fontSize, options, model, body);
  return { svg, width, height, links: [] };
}

/** A box around actors in its place. */
interface DrawnBox extends ActorBox {
  readonly span: Extent;
  /** The `style` attribute of its colour; empty without one. */
  readonly fill: string;
}

function drawActorBox(
  { box, title, span, fill }: DrawnBox,
  bottom: number,
  { boxMargin }: SequenceSizes,
  icons: IconHook | undefined,
): string {
  const id = box.name === undefined ? '' : ` data-id="${escapeSourceText(box.name)}"`;
  const frame = drawBox(span.left, 0, span.width, bottom, withRoundedCorners(groupPaint(fill)));
  const attrs = ` class="dravik-cluster-label"${inkAttr(contrastInk(fill) ?? 'var(--_m)')}`;
  const label = drawLabel(title, span.middle, boxMargin / 2 + 2 + title.height / 2, attrs, icons);
  return `<g class="dravik-cluster dravik-box"${id}>${frame}${label}</g>`;
}

function drawLifeline({ column, x, lifeStart, lifeEnd }: Lane, bottom: number): string {
  const end = lifeEnd ?? bottom;
  if (end <= lifeStart) return '';
  const id = escapeSourceText(column.actor.id);
  return `<path class="dravik-lifeline" data-id="${id}" d="${path`M${x},${lifeStart}V${end}`}"/>`;
}
