import type { TypeModule } from '../../engine/type-module';
import { renderRequirementDiagram } from './draw';
import { RequirementModel } from './model';
import { parseRequirementDiagram } from './parser';

export const typeModule: TypeModule<RequirementModel> = {
  type: 'requirement',
  math: true,
  parse(text, _config, title) {
    const model = new RequirementModel();
    if (title) model.title = title;
    parseRequirementDiagram(text, model);
    return model;
  },
  render: renderRequirementDiagram,
};
