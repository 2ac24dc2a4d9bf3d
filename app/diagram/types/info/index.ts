import type { TypeModule } from '../../engine/type-module';
import { drawInfo } from './draw';
import type { InfoModel } from './model';
import { parseInfo } from './parser';

export const typeModule: TypeModule<InfoModel> = {
  type: 'info',
  parse: (text, _config, title) => parseInfo(text, title),
  render: (model, _config, options) => drawInfo(model, options),
};
