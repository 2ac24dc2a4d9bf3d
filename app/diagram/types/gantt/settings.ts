import { configSection, type DiagramConfig } from '../../engine/config';
import type { RenderOptions } from '../../engine/type-module';
import { numberMovedInto, textOr } from '../../kit/keeping/type-settings';
import type { GanttModel } from './model';

/** What a chart's settings come to. */
export interface GanttSettings {
  readonly fontSize: number;
  readonly sectionFontSize: number;
  readonly axisFontSize: number;
  readonly barHeight: number;
  /** From one row to the next. */
  readonly rowHeight: number;
  /** The height that the axis and its dates take. */
  readonly axisHeight: number;
  readonly markerHeight: number;
  /** After how many sections the bands' colours repeat. */
  readonly sectionStyles: number;
  readonly topAxis: boolean;
  readonly axisFormat: string;
  readonly tickInterval: string;
  readonly weekday: string;
  readonly useWidth: number;
  readonly leftPadding: number | undefined;
  readonly rightPadding: number | undefined;
  readonly topPadding: number | undefined;
  readonly gridLineStartPadding: number | undefined;
}

/** The source's own statements come before the settings of the same name. */
export function readSettings(
  model: GanttModel,
  config: DiagramConfig,
  { fontSize: textSize = 16 }: RenderOptions,
): GanttSettings {
  const section = configSection(config, 'gantt');
  const number = <Fallback>(key: string, fallback: Fallback, least: number, greatest: number) =>
    numberMovedInto(section.get(key), fallback, least, greatest);
  const text = (key: string, fallback: string) => textOr(section.get(key), fallback);

  const fontSize = number('fontSize', Math.round(textSize * 0.8125), 4, 72);
  const axisFontSize = Math.round(textSize * 0.75);
  const barHeight = number('barHeight', Math.round(fontSize * 1.85), 4, 400);
  return {
    fontSize,
    sectionFontSize: number('sectionFontSize', fontSize, 4, 72),
    axisFontSize,
    barHeight,
    rowHeight: barHeight + number('barGap', Math.round(barHeight / 4), 0, 400),
    axisHeight: Math.round(axisFontSize * 1.75),
    markerHeight: Math.round(fontSize * 1.5),
    sectionStyles: Math.round(number('numberSectionStyles', 4, 1, 1000)),
    topAxis: model.topAxis || section.get('topAxis') === true,
    axisFormat:
      model.axisFormat || (model.dateFormat === 'D' ? '%d' : text('axisFormat', '') || '%Y-%m-%d'),
    tickInterval: model.tickInterval || text('tickInterval', ''),
    weekday: model.weekday || text('weekday', 'sunday'),
    useWidth: number('useWidth', 800, 100, 20_000),
    leftPadding: number('leftPadding', undefined, 0, 2000),
    rightPadding: number('rightPadding', undefined, 0, 2000),
    topPadding: number('topPadding', undefined, 0, 2000),
    gridLineStartPadding: number('gridLineStartPadding', undefined, 0, 2000),
  };
}
