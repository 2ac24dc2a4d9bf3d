import { numberedColours } from '../../engine/palette';
import type { TypeModule } from '../../engine/type-module';
import { drawTreemap } from './draw';
import type { TreemapModel } from './model';
import { parseTreemap } from './parser';

export const typeModule: TypeModule<TreemapModel> = {
  type: 'treemap',
  themeColours: numberedColours('cScale', 0),
  parse: (text, _config, title) => parseTreemap(text, title),
  render: drawTreemap,
};
