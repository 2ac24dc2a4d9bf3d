import type { TypeModule } from '../../engine/type-module';
import { renderBlockDiagram } from './draw';
import { BlockModel } from './model';
import { parseBlockDiagram } from './parser';

export const typeModule: TypeModule<BlockModel> = {
  type: 'block',
  math: true,
  parse(text, _config, title) {
    const model = new BlockModel();
    if (title) model.title = title;
    parseBlockDiagram(text, model);
    return model;
  },
  render: renderBlockDiagram,
};
