import { configSection, type DataValue, type DiagramConfig } from '../../engine/config';
import { aboveZero, booleanOr, numberUpTo } from '../../kit/keeping/type-settings';

export interface XyChartSettings {
  readonly width: number;
  readonly height: number;
  readonly isHorizontal: boolean;
  /** Bars tell their values. */
  readonly showDataLabel: boolean;
  readonly showTitle: boolean;
  readonly showLegend: boolean;
  readonly xAxis: AxisSettings;
  readonly yAxis: AxisSettings;
}

/** Which parts of an axis are drawn. */
export interface AxisSettings {
  readonly showTitle: boolean;
  readonly showLabel: boolean;
  readonly showTick: boolean;
  readonly showAxisLine: boolean;
}

const leastLength = 100;
const greatestLength = 4000;

export function readSettings(config: DiagramConfig): XyChartSettings {
  const section = configSection(config, 'xyChart');
  return {
    width: lengthOr(section.get('width'), 700),
    height: lengthOr(section.get('height'), 500),
    isHorizontal: section.get('chartOrientation') === 'horizontal',
    showDataLabel: booleanOr(section.get('showDataLabel'), false),
    showTitle: booleanOr(section.get('showTitle'), true),
    showLegend: booleanOr(section.get('showLegend'), true),
    xAxis: readAxis(section, 'xAxis'),
    yAxis: readAxis(section, 'yAxis'),
  };
}

const lengthOr = (value: DataValue | undefined, fallback: number) =>
  Math.max(leastLength, Math.round(numberUpTo(value, fallback, aboveZero, greatestLength)));

function readAxis(section: DiagramConfig, name: string): AxisSettings {
  const axis = configSection(section, name);
  const shows = (part: string) => booleanOr(axis.get(part), true);
  return {
    showTitle: shows('showTitle'),
    showLabel: shows('showLabel'),
    showTick: shows('showTick'),
    showAxisLine: shows('showAxisLine'),
  };
}
