import type { TypeModule } from '../../engine/type-module';
import { drawSequence } from './draw';
import { SequenceModel } from './model';
import { parseSequence } from './parser';

export const typeModule: TypeModule<SequenceModel> = {
  type: 'sequence',
  math: true,
  parse(text, config, title) {
    const model = new SequenceModel(config);
    model.title = title;
    parseSequence(text, model);
    return model;
  },
  render: drawSequence,
};
