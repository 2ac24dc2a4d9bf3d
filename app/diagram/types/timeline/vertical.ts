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

const periodLabel = { widest: 152, narrowest: 80, share: 0.38 };
const eventLabel = { widest: 264, narrowest: 110 };
/** Words up to that width stay whole: a drawing that is a bit too wide, and is shrunk, reads better than they do broken. */
const unbrokenWord = 152;
/** What the boxes' margins, the axis and the way to the events take. */
const besideLabels = 96;
/** From the axis to the line along which the events hang, and to the events. */
const stub = 14;
const eventDistance = 28;
const axisMargin = 12;
/** Below a section's name there is a bit more room than between columns. */
const sectionMargin = 4;

/** Periods stand below each other on the left of the axis, their events on its right. */
export function layoutVertically(
  model: TimelineModel,
  measurer: TextMeasurer,
  fontSize: number,
  /** Infinity when nothing limits it. */
  available: number,
): TimelineLayout {
  const room = available - besideLabels;
  const period = Math.min(
    periodLabel.widest,
    Math.max(periodLabel.narrowest, Math.round(room * periodLabel.share)),
  );
  // Rather than break a long word, periods take what events can spare.
  const spared = Math.max(period, room - eventLabel.narrowest, unbrokenWord);
  const widths = {
    period,
    widestPeriod: Math.min(widestPeriodLabel, spared),
    events: {
      beside: (width: number) =>
        Math.min(eventLabel.widest, Math.max(eventLabel.narrowest, room - width)),
      widest: unbrokenWord,
    },
  };
  const labels = layoutLabels(model, measurer, fontSize, widths);
  const periodWidth = boxWidth(labels.periodWidth);
  const eventWidth = boxWidth(labels.eventWidth);
  const axisX = periodWidth + gap;
  const hasEvents = [...labels.periods.values()].some(({ events }) => events.length > 0);
  const hasPeriods = labels.periods.size > 0;
  const width = hasEvents
    ? axisX + eventDistance + eventWidth
    : periodWidth + (hasPeriods ? gap + axisMargin : 0);

  const place = (placed: TimelinePeriod, top: number): PlacedPeriod => {
    const { label = emptyLabel, events = [] } = labels.periods.get(placed) ?? {};
    const height = boxHeight(label, fontSize);
    const heights = events.map((each) => boxHeight(each, eventSize(fontSize)));
    const [firstHeight = 0] = heights;
    const middle = top + Math.max(height, firstHeight) / 2;
    let eventTop = middle - firstHeight / 2;
    const boxes = events.map((each, index) => {
      const box = {
        label: each,
        left: axisX + eventDistance,
        top: eventTop,
        width: eventWidth,
        height: heights[index] ?? 0,
      };
      eventTop += box.height + eventGap;
      return box;
    });
    return {
      period: placed,
      box: { label, left: 0, top: middle - height / 2, width: periodWidth, height },
      events: boxes,
      links: linksBetween(periodWidth, axisX, middle, boxes),
      dot: { x: axisX, y: middle },
    };
  };

  let top = 0;
  let bottom = 0;
  const groups = model.groups.map(({ section, periods }): PlacedGroup => {
    let header: LabelledBox | undefined;
    if (section !== undefined) {
      const label = sectionLabel(section, width, measurer, fontSize);
      header = { label, left: 0, top, width, height: boxHeight(label, fontSize) };
      bottom = top + header.height;
      top = bottom + sectionGap + (periods.length > 0 ? sectionMargin : gap - sectionGap);
    }
    const members = periods.map((each) => {
      const member = place(each, top);
      bottom = Math.max(...[member.box, ...member.events].map((box) => box.top + box.height));
      top = bottom + gap;
      return member;
    });
    return { name: section, section: header, periods: members };
  });
  const end = bottom + (hasPeriods ? axisEnd : 0);
  return {
    width,
    height: end,
    groups,
    axis: hasPeriods
      ? [
          { x: axisX, y: 0 },
          { x: axisX, y: end },
        ]
      : undefined,
  };
}

/** From the period to the axis, and from there to each event. */
function linksBetween(
  left: number,
  axisX: number,
  middle: number,
  events: readonly LabelledBox[],
): string {
  const [first, ...others] = events;
  const lead = `M${svgNum(left)},${svgNum(middle)}H`;
  if (!first) return lead + svgNum(axisX);
  const stemX = svgNum(axisX + stub);
  const eventX = svgNum(axisX + eventDistance);
  const branches = others.map(
    ({ top, height }) => `M${stemX},${svgNum(middle)}V${svgNum(top + height / 2)}H${eventX}`,
  );
  return `${lead}${eventX}${branches.join('')}`;
}
