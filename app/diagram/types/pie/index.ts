import { numberedColours } from '../../engine/palette';
import type { TypeModule } from '../../engine/type-module';
import { drawPie } from './draw';
import type { PieModel } from './model';
import { parsePie } from './parser';

export const typeModule: TypeModule<PieModel> = {
  type: 'pie',
  themeColours: numberedColours('pie', 1),
  parse: (text, _config, title) => parsePie(text, title),
  render: drawPie,
};
