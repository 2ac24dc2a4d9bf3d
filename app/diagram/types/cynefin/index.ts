import type { TypeModule } from '../../engine/type-module';
import { renderCynefin } from './draw';
import type { CynefinDiagram } from './model';
import { parseCynefin } from './parser';

export const typeModule: TypeModule<CynefinDiagram> = {
  type: 'cynefin',
  parse: (text, _config, title) => parseCynefin(text, title),
  render: renderCynefin,
};
