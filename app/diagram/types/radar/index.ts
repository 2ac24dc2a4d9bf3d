import { numberedColours } from '../../engine/palette';
import type { TypeModule } from '../../engine/type-module';
import { drawRadar } from './draw';
import type { RadarModel } from './model';
import { parseRadar } from './parser';

export const typeModule: TypeModule<RadarModel> = {
  type: 'radar',
  themeColours: numberedColours('cScale', 0),
  parse: (text, _config, title) => parseRadar(text, title),
  render: drawRadar,
};
