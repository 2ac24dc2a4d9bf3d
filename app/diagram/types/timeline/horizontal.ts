import { svgNum } from '../../engine/svg-text';
import type { TextMeasurer } from '../../engine/text-style';
import { emptyLabel } from '../../kit/drawing/label-types';
import { eventSize, layoutLabels } from './labels';
import {
  axisEnd,
  boxHeight,
  boxWidth,
  eventGap,
  gap,
  sectionGap,
  sectionLabel,
  widestPeriodLabel,
  type LabelledBox,
  type PlacedGroup,
  type PlacedPeriod,
  type TimelineLayout,
} from './layout-model';
import type { TimelineModel, TimelinePeriod } from './model';

const labelWidth = 152;
const axisOvershoot = 12;

/** Periods stand side by side above the axis, their events below it. */
export function layoutHorizontally(
  model: TimelineModel,
  measurer: TextMeasurer,
  fontSize: number,
): TimelineLayout {
  const widths = { period: labelWidth, widestPeriod: widestPeriodLabel };
  const { periods, periodWidth } = layoutLabels(model, measurer, fontSize, widths);
  const width = boxWidth(periodWidth);
  const pitch = width + gap;

  const sections = model.groups.map(({ section, periods: members }) => {
    const span = Math.max(members.length, 1) * pitch - gap;
    return section === undefined
      ? undefined
      : { span, label: sectionLabel(section, span, measurer, fontSize) };
  });
  const heightOf = (labels: readonly (LabelledBox['label'] | undefined)[]) =>
    labels.reduce((most, label) => Math.max(most, label ? boxHeight(label, fontSize) : 0), 0);
  const sectionHeight = heightOf(sections.map((section) => section?.label));
  const top = sectionHeight && sectionHeight + sectionGap;
  const periodHeight = heightOf(Array.from(periods.values(), ({ label }) => label));
  const axisY = top + periodHeight + gap;

  const place = (period: TimelinePeriod, left: number): PlacedPeriod => {
    const { label = emptyLabel, events = [] } = periods.get(period) ?? {};
    const middle = left + width / 2;
    let bottom = axisY + gap;
    const boxes = events.map((event) => {
      const height = boxHeight(event, eventSize(fontSize));
      const box: LabelledBox = { label: event, left, top: bottom, width, height };
      bottom += height + eventGap;
      return box;
    });
    const stemEnd = events.length > 0 ? axisY + gap : axisY;
    const stem = `M${svgNum(middle)},${svgNum(top + periodHeight)}V${svgNum(stemEnd)}`;
    const links = boxes
      .slice(1)
      .map((box) => `M${svgNum(middle)},${svgNum(box.top - eventGap)}v${eventGap}`);
    return {
      period,
      box: { label, left, top, width, height: periodHeight },
      events: boxes,
      links: stem + links.join(''),
      dot: { x: middle, y: axisY },
    };
  };

  let left = 0;
  const groups = model.groups.map(({ section, periods: members }, index): PlacedGroup => {
    const { span = 0, label } = sections[index] ?? {};
    const start = left;
    left += Math.max(members.length, 1) * pitch;
    return {
      name: section,
      section: label && { label, left: start, top: 0, width: span, height: sectionHeight },
      periods: members.map((period, column) => place(period, start + column * pitch)),
    };
  });
  const hasPeriods = periods.size > 0;
  const eventBottoms = groups
    .flatMap((group) => group.periods)
    .flatMap(({ events }) => events.map((event) => event.top + event.height));
  const end = Math.max(0, left - gap) + (hasPeriods ? axisEnd : 0);
  return {
    width: end,
    height: hasPeriods ? Math.max(axisY + axisOvershoot, ...eventBottoms) : sectionHeight,
    groups,
    axis: hasPeriods
      ? [
          { x: 0, y: axisY },
          { x: end, y: axisY },
        ]
      : undefined,
  };
}
