import type { TypeModule } from '../../engine/type-module';
import { renderStateDiagram, type StateDiagram } from './draw';
import { toStateGraph } from './graph';
import { StateModel } from './model';
import { parseStateDiagram } from './parser';

export const typeModule: TypeModule<StateDiagram> = {
  type: 'state',
  math: true,
  parse(text, _config, title) {
    const model = new StateModel();
    if (title) model.title = title;
    parseStateDiagram(text, model);
    return { model, graph: toStateGraph(model) };
  },
  render: renderStateDiagram,
};
