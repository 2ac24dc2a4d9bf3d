import { numberedColours } from '../../engine/palette';
import type { TypeModule } from '../../engine/type-module';
import { drawTimeline } from './draw';
import type { TimelineModel } from './model';
import { parseTimeline } from './parser';

export const typeModule: TypeModule<TimelineModel> = {
  type: 'timeline',
  themeColours: numberedColours('cScale', 0),
  parse: (text, _config, title) => parseTimeline(text, title),
  render: drawTimeline,
};
