import { numberedColours, repeatedColours } from '../../engine/palette';
import type { TypeModule } from '../../engine/type-module';
import { drawVenn } from './draw';
import type { VennModel } from './model';
import { parseVenn } from './parser';

export const typeModule: TypeModule<VennModel> = {
  type: 'venn',
  themeColours: (theme) => {
    const given = numberedColours('venn', 1)(theme).filter(Boolean);
    return given.length > 0 ? repeatedColours(given) : [];
  },
  parse: (text, _config, title) => parseVenn(text, title),
  render: (model, _config, options) => drawVenn(model, options),
};
