import type { TypeModule } from '../../engine/type-module';
import { renderClassDiagram } from './draw';
import { ClassModel } from './model';
import { parseClassDiagram } from './parser';

export const typeModule: TypeModule<ClassModel> = {
  type: 'class',
  math: true,
  parse(text, _config, title) {
    const model = new ClassModel();
    if (title) model.title = title;
    parseClassDiagram(text, model);
    return model;
  },
  render: renderClassDiagram,
};
