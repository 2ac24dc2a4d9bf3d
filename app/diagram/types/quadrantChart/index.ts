import type { TypeModule } from '../../engine/type-module';
import { drawQuadrantChart } from './draw';
import type { QuadrantModel } from './model';
import { parseQuadrantChart } from './parser';

export const typeModule: TypeModule<QuadrantModel> = {
  type: 'quadrantChart',
  parse: (text, _config, title) => parseQuadrantChart(text, title),
  render: drawQuadrantChart,
};
