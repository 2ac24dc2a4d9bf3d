import type { TypeModule } from '../../engine/type-module';
import { renderArchitecture } from './draw';
import { ArchitectureModel } from './model';
import { parseArchitecture } from './parser';

export const typeModule: TypeModule<ArchitectureModel> = {
  type: 'architecture',
  parse(text, _config, title) {
    const model = new ArchitectureModel();
    if (title) model.title = title;
    parseArchitecture(text, model);
    return model;
  },
  render: renderArchitecture,
};
