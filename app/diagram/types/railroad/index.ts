import type { TypeModule } from '../../engine/type-module';
import { renderRailroad } from './draw';
import type { RailroadModel } from './model';
import { parseRailroad } from './parser';

export const typeModule: TypeModule<RailroadModel> = {
  type: 'railroad',
  parse: (text, _config, title) => parseRailroad(text, title),
  render: renderRailroad,
};
