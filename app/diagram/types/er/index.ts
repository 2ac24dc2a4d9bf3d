import type { TypeModule } from '../../engine/type-module';
import { renderErDiagram } from './draw';
import { ErModel } from './model';
import { parseErDiagram } from './parser';

export const typeModule: TypeModule<ErModel> = {
  type: 'er',
  math: true,
  parse(text, _config, title) {
    const model = new ErModel();
    if (title) model.title = title;
    parseErDiagram(text, model);
    return model;
  },
  render: renderErDiagram,
};
