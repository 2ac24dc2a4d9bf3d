import { emptyLabel, type LabelLayout } from '../../kit/drawing/label-types';
import {
  activationWidth,
  boxRuns,
  columnGaps,
  loopLabelGap,
  loopReach,
  measureColumns,
  noteGap,
  numberMessages,
  roomBesideLoop,
  roomBesideNote,
  type Badge,
  type BoxRun,
  type Column,
} from './columns';
import { Extent } from './extent';
import { closeFrame, openFrame, type FrameBox } from './frames';
import { SequenceLabels, type LabelSource } from './labels';
import type { SequenceEntry, SequenceMessage, SequenceModel, SequenceNote } from './model';
import type { SequenceSettings, SequenceSizes } from './sizes';

/** A box around columns, with its title. */
export interface ActorBox extends BoxRun {
  readonly title: LabelLayout;
  /** How much its title makes it wider on each side. */
  readonly grow: number;
}

/** Everything of a build that doesn't depend on how far apart the columns stand. */
export interface SequencePlan {
  readonly entries: readonly SequenceEntry[];
  readonly sizes: SequenceSizes;
  readonly labels: SequenceLabels;
  readonly columns: readonly Column[];
  readonly indexOf: ReadonlyMap<string, number>;
  readonly badges: ReadonlyMap<SequenceEntry, Badge>;
  readonly boxes: readonly ActorBox[];
}

export function planSequence(
  model: SequenceModel,
  settings: SequenceSettings,
  sizes: SequenceSizes,
  source: LabelSource,
): { readonly plan: SequencePlan; readonly gaps: readonly number[] } {
  const { entries } = model;
  const labels = new SequenceLabels(source, sizes);
  const columns = measureColumns(model, settings, sizes, labels);
  const badges = numberMessages(entries, settings.showSequenceNumbers, (text) =>
    source.texts.measurer.width(text, sizes.smallSize, 0),
  );
  const gaps = columnGaps(columns, entries, badges, sizes, labels);
  const xs = columnPlaces(columns, gaps);
  const boxes = boxRuns(columns).map((run) => {
    const { name = '', wrap } = run.box;
    const heads = headsOf(run, columns, xs);
    const room = Math.max(sizes.wrapWidth, heads.width);
    const title = name ? labels.text(name, sizes.messageSize, wrap, room) : emptyLabel;
    return { ...run, title, grow: Math.max(0, (title.width - heads.width) / 2) };
  });
  for (const { first, last, grow } of boxes) {
    for (const index of [first - 1, last]) {
      const gap = gaps[index];
      if (gap !== undefined) gaps[index] = gap + grow;
    }
  }
  const indexOf = new Map(columns.map(({ actor }, index) => [actor.id, index]));
  return { plan: { entries, sizes, labels, columns, indexOf, badges, boxes }, gaps };
}

/** The lifelines of the columns; the first stands at 0. */
function columnPlaces(columns: readonly Column[], gaps: readonly number[]): readonly number[] {
  let x = 0;
  return columns.map((_, index) => (x += gaps[index - 1] ?? 0));
}

/** From the first head of a run to the last. */
function headsOf({ first, last }: BoxRun, columns: readonly Column[], xs: readonly number[]) {
  const edge = (index: number, side: -1 | 1) =>
    (xs[index] ?? 0) + (side * (columns[index]?.w ?? 0)) / 2;
  return new Extent(edge(first, -1), edge(last, 1));
}

/** A message or note between its columns. */
export interface PlacedText {
  readonly label: LabelLayout;
  /** The columns of its sender and its receiver. */
  readonly from: number;
  readonly to: number;
  /** What a note covers; all that a message reaches. */
  readonly span: Extent;
}

/** Where everything stands from left to right. */
export interface Across {
  readonly xs: readonly number[];
  readonly extent: Extent;
  readonly texts: ReadonlyMap<SequenceEntry, PlacedText>;
  /** By the entries that open them. */
  readonly frames: ReadonlyMap<SequenceEntry, FrameBox>;
  readonly boxSpans: readonly Extent[];
}

/** Places a plan from left to right, with its columns that far apart. */
export function placeAcross(plan: SequencePlan, gaps: readonly number[]): Across {
  const { columns, sizes, boxes } = plan;
  const xs = columnPlaces(columns, gaps);
  const extent = new Extent();
  for (const [index, { w }] of columns.entries()) {
    const x = xs[index] ?? 0;
    extent.widen({ left: x, right: x }, w / 2);
  }
  const boxSpans = boxes.map((box) => {
    const span = new Extent();
    span.widen(headsOf(box, columns, xs), sizes.boxMargin + box.grow);
    extent.widen(span);
    return span;
  });

  const texts = new Map<SequenceEntry, PlacedText>();
  const frames = new Map<SequenceEntry, FrameBox>();
  const open: FrameBox[] = [];
  for (const entry of plan.entries) {
    if (entry.kind === 'frame') {
      const frame = openFrame(entry);
      frames.set(entry, frame);
      open.push(frame);
    } else if (entry.kind === 'section') {
      open.at(-1)?.texts.push(entry.text);
    } else if (entry.kind === 'frameEnd') {
      const frame = open.pop();
      if (!frame) continue;
      closeFrame(frame, xs, sizes, plan.labels);
      extent.widen(frame.span);
      open.at(-1)?.span.widen(frame.span, sizes.frameInset);
    } else if (entry.kind === 'message' || entry.kind === 'note') {
      const text = placeText(plan, entry, xs);
      if (!text) continue;
      texts.set(entry, text);
      extent.widen(text.span);
      open.at(-1)?.span.widen(text.span, sizes.framePadding);
    }
  }
  return { xs, extent, texts, frames, boxSpans };
}

function placeText(
  plan: SequencePlan,
  entry: SequenceMessage | SequenceNote,
  xs: readonly number[],
): PlacedText | undefined {
  const from = plan.indexOf.get(entry.from);
  const to = plan.indexOf.get(entry.to);
  if (from === undefined || to === undefined) return undefined;
  const ends = [xs[from] ?? 0, xs[to] ?? 0];
  const between = new Extent(Math.min(...ends), Math.max(...ends));
  const besides = {
    left: between.left - (xs[from - 1] ?? between.left),
    right: (xs[from + 1] ?? between.left) - between.left,
  };
  const placed =
    entry.kind === 'note'
      ? placeNote(plan, entry, between, besides)
      : from === to
        ? placeLoop(plan, entry, between, besides.right)
        : placeMessage(plan, entry, between, to, ends);
  return { from, to, ...placed };
}

type LabelInSpan = Pick<PlacedText, 'label' | 'span'>;

/** The distances to the lifelines beside one; 0 where there is none. */
interface Besides {
  readonly left: number;
  readonly right: number;
}

function placeNote(
  { sizes, labels }: SequencePlan,
  { text, wrap, placement }: SequenceNote,
  between: Extent,
  besides: Besides,
): LabelInSpan {
  const { messageSize, notePadding, wrapWidth, noteOverhang } = sizes;
  const padding = 2 * notePadding;
  const labelIn = (room: number) =>
    labels.text(text, messageSize, wrap, Math.max(wrapWidth, room - padding));
  const { left: x, middle, width: distance } = between;
  if (placement !== 'over') {
    const label = labelIn(besides[placement] - roomBesideNote);
    const width = label.width + padding;
    const left = placement === 'left' ? x - noteGap - width : x + noteGap;
    return { label, span: new Extent(left, left + width) };
  }
  const least = distance === 0 ? 0 : distance + 2 * noteOverhang;
  const beside = Math.min(besides.left || besides.right, besides.right || besides.left);
  const label = labelIn(least || 2 * (beside - noteGap));
  const half = Math.max(least, label.width + padding) / 2;
  return { label, span: new Extent(middle - half, middle + half) };
}

function placeLoop(
  { sizes, labels, badges }: SequencePlan,
  entry: SequenceMessage,
  { left: x }: Extent,
  distance: number,
): LabelInSpan {
  const badge = badges.get(entry);
  const room = Math.max(sizes.wrapWidth, distance - roomBesideLoop(sizes, badge));
  const label = labels.message(entry.text, entry.wrap, room);
  const reach = activationWidth + loopReach + loopLabelGap + label.width + (badge?.width ?? 0);
  return { label, span: new Extent(x, x + reach) };
}

function placeMessage(
  { sizes, labels, columns }: SequencePlan,
  entry: SequenceMessage,
  between: Extent,
  to: number,
  [start = 0, end = 0]: readonly number[],
): LabelInSpan {
  const room = between.width - 2 * sizes.messagePadding - activationWidth;
  const label = labels.message(entry.text, entry.wrap, Math.max(sizes.wrapWidth, room));
  const receiver = columns[to];
  const span = new Extent(between.left, between.right);
  if (receiver?.createdBy === entry) {
    const edge = end + (end > start ? receiver.w : -receiver.w) / 2;
    span.widen({ left: edge, right: edge });
  }
  return { label, span };
}
