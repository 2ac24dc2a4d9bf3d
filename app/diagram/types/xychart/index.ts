import { configSection, dataText } from '../../engine/config';
import { listedColours, repeatedColours } from '../../engine/palette';
import type { TypeModule } from '../../engine/type-module';
import { drawXyChart } from './draw';
import type { XyChartModel } from './model';
import { parseXyChart } from './parser';

export const typeModule: TypeModule<XyChartModel> = {
  type: 'xychart',
  section: 'xyChart',
  themeColours: (theme) => {
    const palette = configSection(theme, 'xyChart').get('plotColorPalette');
    return palette ? repeatedColours(listedColours(dataText(palette))) : [];
  },
  parse: (text, _config, title) => parseXyChart(text, title),
  render: drawXyChart,
};
