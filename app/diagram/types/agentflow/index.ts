import { configSection } from '../../engine/config';
import type { TypeModule } from '../../engine/type-module';
import { renderAgentflow } from './draw';
import { AgentflowModel } from './model';
import { parseAgentflow } from './parser';

export const typeModule: TypeModule<AgentflowModel> = {
  type: 'agentflow',
  keepComments: true,
  parse(text, config, title, _lineOffset, { maxEdges }) {
    const inheritDir = configSection(config, 'flowchart').get('inheritDir') === true;
    const model = new AgentflowModel(text, { inheritDir, maxEdges });
    if (title) model.title = title;
    parseAgentflow(text, model);
    return model;
  },
  render: renderAgentflow,
};
