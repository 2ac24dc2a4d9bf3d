import type { TypeModule } from '../../engine/type-module';
import { drawC4 } from './draw';
import type { C4Model } from './model';
import { parseC4 } from './parser';

export const typeModule: TypeModule<C4Model> = {
  type: 'c4',
  parse: (text, _config, title) => parseC4(text, title),
  render: drawC4,
};
