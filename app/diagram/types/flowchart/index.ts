import { configSection } from '../../engine/config';
import type { TypeModule } from '../../engine/type-module';
import { renderFlowchart } from './draw';
import { FlowchartModel } from './model';
import { parseFlowchart } from './parser';

export const typeModule: TypeModule<FlowchartModel> = {
  type: 'flowchart',
  math: true,
  parse(text, config, title, _lineOffset, { maxEdges }) {
    const inheritDir = configSection(config, 'flowchart').get('inheritDir') === true;
    const model = new FlowchartModel({ inheritDir, maxEdges });
    if (title) model.title = title;
    parseFlowchart(text, model);
    return model;
  },
  render: (model, config, options) => renderFlowchart(model, config, options),
};
