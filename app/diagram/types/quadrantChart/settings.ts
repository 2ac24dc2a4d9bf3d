import { configSection, type DiagramConfig } from '../../engine/config';
import type { RenderOptions } from '../../engine/type-module';
import { numberMovedInto, numberUpTo } from '../../kit/keeping/type-settings';

export interface QuadrantSettings {
  readonly width: number;
  readonly height: number;
  readonly titleSize: number;
  readonly quadrantSize: number;
  readonly xAxisSize: number;
  readonly yAxisSize: number;
  readonly pointSize: number;
  /** Around the whole chart. */
  readonly padding: number;
  readonly xAxisPadding: number;
  readonly yAxisPadding: number;
  readonly titlePadding: number;
  readonly quadrantTopPadding: number;
  readonly pointRadius: number;
  readonly pointPadding: number;
  readonly xAxisBelow: boolean;
  readonly yAxisRight: boolean;
}

const leastLength = 100;

export function readSettings(config: DiagramConfig, options: RenderOptions): QuadrantSettings {
  const { fontSize = 16, padding = 8 } = options;
  const section = configSection(config, 'quadrantChart');
  const length = (name: string, usual: number, most = 200) =>
    numberUpTo(section.get(name), usual, 0, most);
  const size = (name: string, share: number) =>
    numberMovedInto(section.get(name), Math.round(share * fontSize), 4, 72);
  return {
    width: Math.round(Math.max(leastLength, length('chartWidth', 500, 4000))),
    height: Math.max(leastLength, length('chartHeight', 500, 4000)),
    titleSize: size('titleFontSize', 1),
    quadrantSize: size('quadrantLabelFontSize', 1),
    xAxisSize: size('xAxisLabelFontSize', 0.875),
    yAxisSize: size('yAxisLabelFontSize', 0.875),
    pointSize: size('pointLabelFontSize', 0.75),
    padding: length('quadrantPadding', padding),
    xAxisPadding: length('xAxisLabelPadding', 5),
    yAxisPadding: length('yAxisLabelPadding', 5),
    titlePadding: length('titlePadding', 10),
    quadrantTopPadding: length('quadrantTextTopPadding', 5),
    pointRadius: length('pointRadius', 5),
    pointPadding: length('pointTextPadding', 5),
    xAxisBelow: section.get('xAxisPosition') === 'bottom',
    yAxisRight: section.get('yAxisPosition') === 'right',
  };
}
