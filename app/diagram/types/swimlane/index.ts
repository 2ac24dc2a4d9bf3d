import type { TypeModule } from '../../engine/type-module';
import { typeModule as flowchart } from '../flowchart';
import { renderFlowchart } from '../flowchart/draw';
import type { FlowchartModel } from '../flowchart/model';
import { swimlaneVariant } from './draw';

export const typeModule: TypeModule<FlowchartModel> = {
  type: 'swimlane',
  math: true,
  parse: flowchart.parse,
  render: (model, config, options) => renderFlowchart(model, config, options, swimlaneVariant),
};
