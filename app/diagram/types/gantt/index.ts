import type { TypeModule } from '../../engine/type-module';
import { drawGantt } from './draw';
import type { GanttModel } from './model';
import { parseGantt } from './parser';

export const typeModule: TypeModule<GanttModel> = {
  type: 'gantt',
  parse: (text, config, title) => parseGantt(text, config, title),
  render: drawGantt,
};
