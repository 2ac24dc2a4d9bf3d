import { rewrapByChars } from '../../kit/drawing/character-wrapping';
import { layoutLabel } from '../../kit/drawing/label-layout';
import { emptyLabel, type LabelLayout } from '../../kit/drawing/label-types';
import type { Slots } from './scales';
import { axisSize, tallest, widest, type ChartPlan } from './texts';
import { numberTicks, type Tick } from './ticks';

const narrowestName = 48;
/** Between names that stand side by side. */
const nameGap = 8;
/** How long turned names may be, as a share of the chart's usual height. */
const longestTurned = 0.4;
/** The height of a line of letters, as a share of their size. */
const letterHeight = 1;
/** How wide names beside lying bars may be, as a share of the chart. */
const widestBeside = 0.3;
/** Between ticks without names. */
const nearestTicks = 8;

/** The names of the x axis; none when it has none, or doesn't show them. */
export interface CategoryNames {
  readonly labels: readonly LabelLayout[];
  /** How much of the axis each needs to stand beside the next. */
  readonly room: number;
  /** Below upright bars they may take turns in two rows, or be read from below. */
  readonly stand: 'level' | 'alternating' | 'turned';
  /** All of them have room, not just every second one or fewer. */
  readonly areComplete: boolean;
  /** What they take below upright bars. */
  readonly height: number;
}

const layOut = ({ model: { xAxis }, settings, fontSize, measurer }: ChartPlan, room: number) =>
  (xAxis.type === 'band' && settings.xAxis.showLabel ? xAxis.categories : []).map((name) =>
    layoutLabel(name, false, measurer, axisSize(fontSize), room),
  );

export function namesBesideBars(plan: ChartPlan): CategoryNames {
  const labels = layOut(plan, widestBeside * plan.width);
  const room = labels.reduce(
    (most, { height }, index) => Math.max(most, (height + (labels[index - 1]?.height ?? 0)) / 2),
    0,
  );
  return { labels, room, stand: 'level', areComplete: false, height: 0 };
}

/** Finds names below upright bars a form in which all have room, if there is one. `length` is about that of the axis. */
export function namesBelowBars(plan: ChartPlan, slots: Slots, length: number): CategoryNames {
  const slot = length / slots.count;
  const level = layOut(plan, Math.max(narrowestName, slot - nameGap));
  const room = widest(level) + nameGap;
  const areComplete = room <= slot;
  const height = tallest(level);
  const usual = { labels: level, room, stand: 'level', areComplete, height } as const;
  if (areComplete || slot < letterHeight * axisSize(plan.fontSize)) return usual;

  const complete = { room: slot, areComplete: true };
  const wide = layOut(plan, 2 * slot - nameGap);
  if (widest(wide) + nameGap <= 2 * slot) {
    return { ...complete, labels: wide, stand: 'alternating', height: 2 * tallest(wide) };
  }
  const longest = longestTurned * plan.settings.height;
  const turned = layOut(plan, longest);
  const haveRoom = turned.every(
    ({ width, height, lineHeight, size }) =>
      width <= longest && height - lineHeight + letterHeight * size <= slot,
  );
  if (haveRoom) return { ...complete, labels: turned, stand: 'turned', height: widest(turned) };
  if (slot < narrowestName + nameGap) return usual;
  const broken = level.map((label) => rewrapByChars(label, plan.measurer, slot - nameGap));
  return { ...complete, labels: broken, stand: 'level', height: tallest(broken) };
}

/** The ticks of the x axis. Categories that would stand too close are left out. */
export function placeTicks(
  plan: ChartPlan,
  slots: Slots,
  { labels, room, stand, areComplete }: CategoryNames,
  length: number,
): readonly Tick[] {
  const { model } = plan;
  if (model.xAxis.type === 'linear') return numberTicks(plan, model.xAxis, slots, length);
  const needed = labels.length > 0 ? room : nearestTicks;
  const stride = areComplete ? 1 : Math.max(1, Math.ceil((needed * slots.count) / length));
  const secondRow = stand === 'alternating' ? tallest(labels) : 0;
  return model.xAxis.categories.flatMap((_, index) =>
    index % stride === 0
      ? [
          {
            at: (index + 0.5) / slots.count,
            label: labels[index] ?? emptyLabel,
            drop: index % 2 === 1 ? secondRow : 0,
            isTurned: stand === 'turned',
          },
        ]
      : [],
  );
}
