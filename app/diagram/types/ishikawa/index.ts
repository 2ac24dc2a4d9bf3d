import type { TypeModule } from '../../engine/type-module';
import { drawIshikawa } from './draw';
import type { IshikawaModel } from './model';
import { parseIshikawa } from './parser';

export const typeModule: TypeModule<IshikawaModel> = {
  type: 'ishikawa',
  parse: (text, _config, title) => parseIshikawa(text, title),
  render: (model, _config, options) => drawIshikawa(model, options),
};
