import type { TypeModule } from '../../engine/type-module';
import { drawSankey } from './draw';
import type { SankeyModel } from './model';
import { parseSankey } from './parser';

export const typeModule: TypeModule<SankeyModel> = {
  type: 'sankey',
  parse: (text, _config, title) => parseSankey(text, title),
  render: drawSankey,
};
